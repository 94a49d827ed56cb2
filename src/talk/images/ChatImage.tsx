import { useMemo, useState } from 'react'
import { inlineImageDisplayUrl, type MediaDisplayResolver } from '@/api/media/media-resolver'
import type { MessageImage } from '@/foundation/records/chat-records'
import { useStoredUrl } from './use-stored-url'

type ImageHandler = (image: MessageImage, url: string) => void

interface ChatImageProps {
  image: MessageImage
  alt?: string
  className?: string
  placeholderClassName?: string
  /** Finds the images that the server keeps. */
  resolver: MediaDisplayResolver | null
  loadingLabel?: string
  failedLabel?: string
  onDisplayUrlLoaded?: ImageHandler
  onOpen?: ImageHandler
}

/** An image of a chat, wherever its data is. */
export function ChatImage({
  image,
  alt = image.fileName || 'Attachment',
  className = '',
  placeholderClassName = '',
  resolver,
  loadingLabel = '…',
  failedLabel = 'Failed to load image',
  onDisplayUrlLoaded,
  onOpen,
}: ChatImageProps) {
  const { url, hasFailed, noteLoaded, noteBroken } = useDisplayUrl(image, resolver)

  if (!url) {
    const label = hasFailed ? failedLabel : loadingLabel
    return (
      <span role="img" aria-label={label} className={placeholderClassName}>
        {label}
      </span>
    )
  }
  const picture = (
    <img
      className={className}
      src={url}
      alt={alt}
      onLoad={() => {
        noteLoaded()
        onDisplayUrlLoaded?.(image, url)
      }}
      onError={noteBroken}
    />
  )
  if (!onOpen) return picture
  return (
    <button type="button" className="m-image-button" onClick={() => onOpen(image, url)}>
      {picture}
    </button>
  )
}

function useDisplayUrl(image: MessageImage, resolver: MediaDisplayResolver | null) {
  const inline = useMemo(() => inlineImageDisplayUrl(image), [image])
  const stored = useStoredUrl(image, resolver)
  // A photo sent from here stays in sight while the server's copy of it is on its way.
  const [sent, setSent] = useState(inline)
  if (inline && inline !== sent) setSent(inline)
  const [brokenUrl, setBrokenUrl] = useState<string | null>(null)

  const isStored = Boolean(image.ref?.trim())
  const source = isStored ? stored.url : (inline ?? undefined)
  const url = [source, isStored && sent].find((url) => url && url !== brokenUrl) || null
  return {
    url,
    hasFailed: !url && source !== undefined,
    noteLoaded: () => url === stored.url && stored.noteLoaded(),
    noteBroken() {
      if (url && !stored.retry(url)) setBrokenUrl(url)
    },
  }
}
