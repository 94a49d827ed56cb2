import { type PointerEvent, type RefObject, useEffect, useRef } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import {
  AVATAR_CROP_STAGE_PX,
  type Crop,
  cropScale,
  fittingCrop,
  type PictureSize,
  zoomedCrop,
} from './crop-geometry'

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
      style={{ width: AVATAR_CROP_STAGE_PX, height: AVATAR_CROP_STAGE_PX }}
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

const WHEEL_IN = 1.08
const WHEEL_OUT = 0.92

interface Point {
  x: number
  y: number
}

interface CropGestures {
  picture: PictureSize
  crop: Crop
  onChange: (crop: Crop) => void
}

/** One finger moves the picture, two fingers or the wheel enlarge it. Handlers for the stage. */
function useCropGestures(stage: RefObject<HTMLElement | null>, gestures: CropGestures) {
  const latest = useLatest(gestures)
  const fingers = useRef(new Map<number, Point>())
  const pan = useRef<{ finger: Point; crop: Crop }>(undefined)
  const pinch = useRef<{ distance: number; crop: Crop }>(undefined)

  useEffect(() => {
    const element = stage.current
    if (!element) return
    const zoom = (event: WheelEvent) => {
      event.preventDefault()
      const { picture, crop, onChange } = latest.current
      const factor = event.deltaY < 0 ? WHEEL_IN : WHEEL_OUT
      onChange(zoomedCrop(picture, crop, crop.zoom * factor))
    }
    // React's own wheel events can't keep the page from scrolling.
    element.addEventListener('wheel', zoom, { passive: false })
    return () => element.removeEventListener('wheel', zoom)
  }, [stage, latest])

  const distance = () => {
    const [first, second] = fingers.current.values()
    return first && second ? Math.hypot(first.x - second.x, first.y - second.y) : 0
  }

  const lift = ({ pointerId }: PointerEvent) => {
    fingers.current.delete(pointerId)
    if (fingers.current.size < 2) pinch.current = undefined
    if (fingers.current.size === 0) pan.current = undefined
  }

  return {
    onPointerDown({ pointerId, currentTarget, clientX: x, clientY: y }: PointerEvent) {
      currentTarget.setPointerCapture(pointerId)
      fingers.current.set(pointerId, { x, y })
      const { crop } = latest.current
      const isPinch = fingers.current.size === 2
      pinch.current = isPinch ? { distance: distance(), crop } : undefined
      pan.current = isPinch ? undefined : { finger: { x, y }, crop }
    },
    onPointerMove({ pointerId, clientX: x, clientY: y }: PointerEvent) {
      if (!fingers.current.has(pointerId)) return
      fingers.current.set(pointerId, { x, y })
      const { picture, onChange } = latest.current
      if (pinch.current) {
        const { distance: start, crop } = pinch.current
        if (start > 0) onChange(zoomedCrop(picture, crop, (crop.zoom * distance()) / start))
      } else if (pan.current) {
        const { finger, crop } = pan.current
        const moved = { ...crop, x: crop.x + x - finger.x, y: crop.y + y - finger.y }
        onChange(fittingCrop(picture, moved))
      }
    },
    onPointerUp: lift,
    onPointerCancel: lift,
  }
}
