import { useEffect, useMemo, useRef, useState } from 'react'
import { inlineImageDisplayUrl, type MediaDisplayResolver } from '@/api/media/media-resolver'
import { imageCacheKey, type ShownImage } from '@/api/media/media-url-cache'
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
  const { url, hasFailed, markLoaded, markBroken } = useDisplayUrl(image, resolver)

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
        markLoaded()
        onDisplayUrlLoaded?.(image, url)
      }}
      onError={markBroken}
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
    markLoaded: () => url === stored.url && stored.markLoaded(),
    markBroken() {
      if (url && !stored.retry(url)) setBrokenUrl(url)
    },
  }
}

interface Found {
  ref: string
  /** Undefined while it is looked for, null when there is none. */
  url: string | null | undefined
}

const knownFor = (ref: string, image: ShownImage): Found => ({
  ref,
  url: lookupDisplayUrl(image) ?? undefined,
})

/** Where an image that the server keeps can be had. */
function useStoredUrl(image: ShownImage, resolver: MediaDisplayResolver | null) {
  const latestImage = useLatest(image)
  const ref = image.ref?.trim() ?? ''
  const cacheKey = imageCacheKey(image)
  const [found, setFound] = useState(() => knownFor(ref, image))
  if (found.ref !== ref) setFound(knownFor(ref, image))
  const [retries, setRetries] = useState(0)
  const wasRetried = useRef(false)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a retry is one more occasion to ask
  useEffect(() => {
    if (!ref || !resolver) return
    let isCurrent = true
    const show = (url: string) => isCurrent && setFound({ ref, url })
    const cached = getCachedDisplayUrl(cacheKey)
    if (cached) {
      show(cached)
      return
    }
    resolver.getDisplayUrl(latestImage.current).then(
      async (url) => {
        setCachedDisplayUrl(cacheKey, url)
        await preloadImage(url)
        show(url)
      },
      // An earlier revision stays in sight.
      () => isCurrent && setFound(({ url = null }) => ({ ref, url })),
    )
    return () => {
      isCurrent = false
    }
  }, [ref, cacheKey, resolver, retries, latestImage])

  return {
    url: resolver ? found.url : null,
    markLoaded() {
      wasRetried.current = false
    },
    /** Looks for another URL than one that did not show the image, but only once. */
    retry(brokenUrl: string): boolean {
      if (!ref || wasRetried.current) return false
      wasRetried.current = true
      invalidateDisplayUrl(cacheKey, brokenUrl)
      setFound({ ref, url: undefined })
      setRetries((count) => count + 1)
      return true
    },
  }
}
