import { useRef, useState } from 'react'
import { warmChatImageCache } from '@/api/media/media-cache-warming'
import { getMediaDisplayResolver } from '@/api/media/media-resolver'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { MessageImage } from '@/foundation/records/chat-records'
import { ChatImage } from './ChatImage'
import { lookupDisplayUrl } from './display-url-cache'
import { ImageLightbox } from './ImageLightbox'
import { useInViewOnce } from './use-near-viewport'
import './images.css'

interface ChatImageThumbProps {
  image: MessageImage
  /** Those that the user can leaf through from here. */
  gallery?: readonly MessageImage[]
  /** The place of this one among them. */
  index?: number
}

interface OpenLightbox {
  images: readonly MessageImage[]
  index: number
  seedUrl: string
}

/** An image of a chat, small; a tap shows it large. */
export function ChatImageThumb({ image, gallery, index = 0 }: ChatImageThumbProps) {
  const { t } = useI18n()
  const frame = useRef<HTMLSpanElement>(null)
  // Only what must be asked for waits until it is needed.
  const [isKnown] = useState(() => !image.ref || lookupDisplayUrl(image) !== null)
  const isNear = useInViewOnce(frame)
  const [lightbox, setLightbox] = useState<OpenLightbox | null>(null)

  return (
    <span ref={frame} className="m-image-thumb">
      {(isKnown || isNear) && (
        <ChatImage
          image={image}
          resolver={getMediaDisplayResolver()}
          placeholderClassName="m-image-placeholder"
          loadingLabel={t('chat.image_loading')}
          failedLabel={t('chat.image_failed')}
          onDisplayUrlLoaded={(image, url) => {
            // What has loaded may be the revision before: kept for this one, it would stay for good.
            if (lookupDisplayUrl(image) === url) void warmChatImageCache(image, url)
          }}
          onOpen={(image, seedUrl) =>
            setLightbox(
              gallery?.length
                ? { images: gallery, index, seedUrl }
                : { images: [image], index: 0, seedUrl },
            )
          }
        />
      )}
      {lightbox && (
        <ImageLightbox
          {...lightbox}
          onClose={() => setLightbox(null)}
          onNavigate={(index) => setLightbox({ ...lightbox, index })}
        />
      )}
    </span>
  )
}

export const renderChatImage = (image: MessageImage) => <ChatImageThumb image={image} />

/** Images that belong together, in a row. */
export const ToolImageGallery = ({ images }: { images: readonly MessageImage[] }) => (
  <div className="m-image-gallery">
    {images.map((image, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: two images may share their name
      <ChatImageThumb key={index} image={image} gallery={images} index={index} />
    ))}
  </div>
)
