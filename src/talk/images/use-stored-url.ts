import { useEffect, useRef, useState } from 'react'
import type { MediaDisplayResolver } from '@/api/media/media-resolver'
import { useLatest } from '@/foundation/async/use-latest'
import type { MessageImage } from '@/foundation/records/chat-records'
import {
  getCachedDisplayUrl,
  invalidateDisplayUrl,
  lookupDisplayUrl,
  preloadImage,
  setCachedDisplayUrl,
} from './display-url-cache'

interface Found {
  ref: string
  /** Undefined while it is looked for, null when there is none. */
  url: string | null | undefined
}

const knownFor = (ref: string): Found => ({ ref, url: lookupDisplayUrl(ref) ?? undefined })

/** Where an image that the server keeps can be had. */
export function useStoredUrl(image: MessageImage, resolver: MediaDisplayResolver | null) {
  const latestImage = useLatest(image)
  const ref = image.ref?.trim() ?? ''
  const [found, setFound] = useState(() => knownFor(ref))
  if (found.ref !== ref) setFound(knownFor(ref))
  const [retries, setRetries] = useState(0)
  const wasRetried = useRef(false)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a retry is one more occasion to ask
  useEffect(() => {
    if (!ref || !resolver) return
    let isCurrent = true
    const show = (url: string | null) => isCurrent && setFound({ ref, url })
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

  return {
    url: resolver ? found.url : null,
    noteLoaded() {
      wasRetried.current = false
    },
    /** Looks for another URL than one that did not show the image, but only once. */
    retry(brokenUrl: string): boolean {
      if (!ref || wasRetried.current) return false
      wasRetried.current = true
      invalidateDisplayUrl(ref, brokenUrl)
      setFound({ ref, url: undefined })
      setRetries((count) => count + 1)
      return true
    },
  }
}
