import { useEffect, useMemo, useRef, useState } from 'react'
import { inlineImageDisplayUrl, type MediaDisplayResolver } from '@/api/media/media-resolver'
import { useLatest } from '@/foundation/async/use-latest'
import type { MessageImage } from '@/foundation/records/chat-records'
import {
  getCachedDisplayUrl,
  invalidateDisplayUrl,
  lookupDisplayUrl,
  preloadImage,
  setCachedDisplayUrl,
} from './display-url-cache'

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

interface Shown {
  ref: string
  /** Not known yet, or null when the image could not be found. */
  url?: string | null
}

const knownFor = (ref: string): Shown => ({ ref, url: lookupDisplayUrl(ref) ?? undefined })

function useDisplayUrl(image: MessageImage, resolver: MediaDisplayResolver | null) {
  const latestImage = useLatest(image)
  const inline = useMemo(() => inlineImageDisplayUrl(image), [image])
  const ref = image.ref?.trim() ?? ''
  const [shown, setShown] = useState(() => knownFor(ref))
  if (shown.ref !== ref) setShown(knownFor(ref))
  // A photo sent from here stays in sight while the server's copy of it is on its way.
  const [sent, setSent] = useState(inline)
  if (inline && inline !== sent) setSent(inline)
  const [retries, setRetries] = useState(0)
  const wasRetried = useRef(false)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a retry is one more occasion to ask
  useEffect(() => {
    if (!ref || !resolver) return
    let isCurrent = true
    const show = (url: string | null) => isCurrent && setShown({ ref, url })
    const cached = getCachedDisplayUrl(ref)
    if (cached) {
      show(cached)
      return
    }
    resolver.getDisplayUrl(latestImage.current).then(
      async (url) => {
        setCachedDisplayUrl(ref, url)
        await preloadImage(url)
        show(url)
      },
      () => show(null),
    )
    return () => {
      isCurrent = false
    }
  }, [ref, resolver, retries, latestImage])

  const stored = shown.url === undefined ? sent : shown.url
  const url = ref ? resolver && stored : inline
  return {
    url,
    hasFailed: ref !== '' && (!resolver || shown.url === null),
    noteLoaded() {
      wasRetried.current = false
    },
    /** Asks once more for a URL; what fails then stays as it is. */
    noteBroken() {
      if (!ref || !url || wasRetried.current) return
      wasRetried.current = true
      invalidateDisplayUrl(ref, url)
      setShown({ ref })
      setRetries((count) => count + 1)
    },
  }
}
