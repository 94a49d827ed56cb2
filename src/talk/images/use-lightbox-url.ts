import { useEffect, useState } from 'react'
import { getMediaDisplayResolver, inlineImageDisplayUrl } from '@/api/media/media-resolver'
import { imageCacheKey } from '@/api/media/media-url-cache'
import type { MessageImage } from '@/foundation/records/chat-records'
import { invalidateDisplayUrl, lookupDisplayUrl, preloadImage } from './display-url-cache'

/** So often an image that does not show is looked for anew. */
const MAX_RETRIES = 2

interface Resolved {
  index: number
  retry: number
  /** Null when there is none. */
  url: string | null
}

/** The URL of the image at the index: undefined while it is looked for, null when it can't be shown. */
export function useLightboxUrl(
  images: readonly MessageImage[],
  index: number,
  seedUrl: string | undefined,
) {
  const image = images[index]
  const [opened] = useState({ index, seedUrl })
  const [broken, setBroken] = useState({ index, times: 0 })
  const [resolved, setResolved] = useState<Resolved | null>(null)
  const retry = broken.index === index ? broken.times : 0
  const seed = retry === 0 && index === opened.index ? opened.seedUrl : undefined

  useEffect(() => {
    if (!image || retry > MAX_RETRIES) {
      setResolved({ index, retry, url: null })
      return
    }
    let isCurrent = true
    void resolveLightboxImageUrl(image, seed, { bypassPeek: retry > 0 }).then(
      (url) => isCurrent && setResolved({ index, retry, url }),
    )
    return () => {
      isCurrent = false
    }
  }, [image, index, retry, seed])

  const isResolved = resolved?.index === index && resolved.retry === retry
  const url = isResolved ? resolved.url : seed

  return {
    url,
    markBroken() {
      if (image?.ref && url) invalidateDisplayUrl(imageCacheKey(image), url)
      setBroken({ index, times: retry + 1 })
    },
  }
}

/** Gets the images beside the one on screen, so that leafing shows them at once. */
export function usePreloadedNeighbours(images: readonly MessageImage[], index: number): void {
  useEffect(() => {
    const neighbours = [images[index + 1], images[index - 1]].filter((image) => image !== undefined)
    for (const image of neighbours) {
      void resolveLightboxImageUrl(image, undefined).then((url) => {
        if (url) void preloadImage(url)
      })
    }
  }, [images, index])
}

/** The URL for showing an image large; null when there is none. Never rejects. */
async function resolveLightboxImageUrl(
  image: MessageImage,
  seedUrl: string | undefined,
  { bypassPeek = false } = {},
): Promise<string | null> {
  const known =
    seedUrl ||
    inlineImageDisplayUrl(image) ||
    (image.ref?.trim() && !bypassPeek && lookupDisplayUrl(image))
  if (known) return known
  return getMediaDisplayResolver()
    .getDisplayUrl(image)
    .catch(() => null)
}
