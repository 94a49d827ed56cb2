import type { MessageImage } from '@/foundation/records/chat-records'

/** Until images have a viewer of their own. */
export function MessageImages({ images }: { images: MessageImage[] }) {
  return (
    <div className="m-message-images">
      {images.map((image, index) => (
        <img
          // biome-ignore lint/suspicious/noArrayIndexKey: images have no other sure identity
          key={index}
          src={image.base64 ? `data:${image.mimeType};base64,${image.base64}` : image.url}
          alt={image.fileName ?? ''}
        />
      ))}
    </div>
  )
}
