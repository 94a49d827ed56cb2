import type { MessageImage } from '@/foundation/records/chat-records'
import { ChatImageThumb } from './ChatImageThumb'

/** Images that belong together, in a row. */
export const ToolImageGallery = ({ images }: { images: readonly MessageImage[] }) => (
  <div className="m-image-gallery">
    {images.map((image, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: two images may share their name
      <ChatImageThumb key={index} image={image} gallery={images} index={index} />
    ))}
  </div>
)
