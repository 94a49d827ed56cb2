import { useRef } from 'react'
import { type Crop, cropScale, STAGE_PX } from '@/orbels/faces/avatar-editor/crop-geometry'
import { useCropGestures } from '@/orbels/faces/avatar-editor/use-crop-gestures'

interface CropStageProps {
  picture: HTMLImageElement
  crop: Crop
  onChange: (crop: Crop) => void
}

/** The picture under the square that becomes the avatar; the ring shows what round marks keep. */
export function CropStage({ picture, crop, onChange }: CropStageProps) {
  const stage = useRef<HTMLDivElement>(null)
  const size = { width: picture.naturalWidth, height: picture.naturalHeight }
  const handlers = useCropGestures(stage, { picture: size, crop, onChange })
  const transform = `translate(-50%, -50%) translate(${crop.x}px, ${crop.y}px)`
  return (
    <div
      ref={stage}
      className="m-crop-stage"
      style={{ width: STAGE_PX, height: STAGE_PX }}
      {...handlers}
    >
      <img
        src={picture.src}
        alt=""
        draggable={false}
        style={{ width: size.width * cropScale(size, crop), transform }}
      />
    </div>
  )
}
