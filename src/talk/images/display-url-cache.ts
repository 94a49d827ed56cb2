import { releaseCachedImage } from '@/api/media/media-image-cache'
import { forgetCachedMediaUrl, imageCacheKey, type ShownImage } from '@/api/media/media-url-cache'

const DISPLAY_URL_CACHE_SIZE = 32

/** Under which URL each image was last shown, by its cache key, so that scrolling back draws at once. */
const displayUrls = new Map<string, string>()

/** Object URLs hold their picture until they are given back. */
function release(ref: string, url: string): void {
  if (url.startsWith('blob:')) releaseCachedImage(ref, url)
}

export function getCachedDisplayUrl(ref: string): string | null {
  const url = displayUrls.get(ref)
  if (url === undefined) return null
  // A map keeps the order of insertion: the most recently used stands last.
  displayUrls.delete(ref)
  displayUrls.set(ref, url)
  return url
}

export function setCachedDisplayUrl(ref: string, url: string): void {
  const previous = displayUrls.get(ref)
  if (previous !== undefined && previous !== url) release(ref, previous)
  displayUrls.delete(ref)
  displayUrls.set(ref, url)
  trimDisplayUrlCache(DISPLAY_URL_CACHE_SIZE)
}

/** Keeps only so many, those used last. */
export function trimDisplayUrlCache(count: number): void {
  const surplus = displayUrls.size - Math.max(0, count)
  for (const [ref, url] of [...displayUrls].slice(0, Math.max(0, surplus))) {
    displayUrls.delete(ref)
    release(ref, url)
  }
}

export function lookupDisplayUrl(image: ShownImage): string | null {
  return getCachedDisplayUrl(imageCacheKey(image))
}

/** The URL did not show the image: nobody is to be given it again. */
export function invalidateDisplayUrl(ref: string, url: string): void {
  if (displayUrls.get(ref) !== url) return
  displayUrls.delete(ref)
  release(ref, url)
  forgetCachedMediaUrl(ref)
}

/** Resolves when the browser has the image, or knows that it can't show it. */
export function preloadImage(url: string): Promise<void> {
  return new Promise((resolve) => {
    const image = new Image()
    image.onload = () => resolve()
    image.onerror = () => resolve()
    image.src = url
  })
}
