import { useStore } from '@/foundation/state/store'
import { IconClose } from '@/foundation/widgets/icons'
import '@/talk/composer/picked-images.css'
import { COMPUTER_TEXTS } from '../computer-texts'
import type { ComputerComposer } from '../sending/composer-state'
import type { PickedImage } from '../sending/outbox'
import './attachment-strip.css'
import type { PickedImages } from './picked-images'

interface AttachmentStripProps {
  composer: ComputerComposer
  images: PickedImages
}

/** The images of the next message, and how far they have come. */
export function AttachmentStrip({ composer, images }: AttachmentStripProps) {
  const picked = useStore(composer, (state) => state.images)
  if (picked.length === 0) return null
  return (
    <ul className="m-picked-images">
      {picked.map((image) => (
        <li key={image.localId} className={image.status === 'error' ? 'has-failed' : ''}>
          <img src={image.previewUrl} alt={image.fileName} title={image.error} />
          <UploadRing image={image} />
          <button
            type="button"
            aria-label={COMPUTER_TEXTS.removeImage}
            onClick={() => images.remove(image.localId)}
          >
            <IconClose size={14} />
          </button>
        </li>
      ))}
    </ul>
  )
}

const RING = 88
/** So much of the ring shows before the first byte has gone out. */
const BEGUN = 12

function UploadRing({ image: { status, progress } }: { image: PickedImage }) {
  if (status !== 'reading' && status !== 'uploading') return null
  const shown = status === 'reading' ? BEGUN : progress
  return (
    <svg
      className="m-upload-ring"
      viewBox="0 0 36 36"
      role="img"
      aria-label={COMPUTER_TEXTS.uploading}
    >
      <circle cx="18" cy="18" r="14" />
      <circle
        cx="18"
        cy="18"
        r="14"
        className="is-done"
        strokeDasharray={RING}
        strokeDashoffset={RING - (RING * shown) / 100}
      />
    </svg>
  )
}
