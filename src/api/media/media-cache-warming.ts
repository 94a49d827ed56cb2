import { phoneHttp } from '@/platform/host'
import { headerIn } from '../http/client-headers'
import { isSuccessStatus } from '../http/http-result'
import { requestNatively } from '../http/native-http'
import { cacheControlForbidsStore, hasCachedImage, storeCachedImage } from './media-image-cache'
import { imageCacheKey, isMediaRefUncacheable, type ShownImage } from './media-url-cache'

/** Keeps an offline copy of a chat image that was just shown from `shownUrl`. */
export async function warmChatImageCache(image: ShownImage, shownUrl: string): Promise<void> {
  const ref = image.ref?.trim()
  if (!ref || isMediaRefUncacheable(ref)) return
  await keepCopy('[media-cache]', imageCacheKey(image), shownUrl, image.mimeType)
}

export async function warmAvatarCache(cacheKey: string, shownUrl: string): Promise<void> {
  await keepCopy('[avatar-cache]', cacheKey, shownUrl)
}

const underWay = new Set<string>()

async function keepCopy(
  logTag: string,
  key: string,
  shownUrl: string,
  mimeType?: string,
): Promise<void> {
  const url = shownUrl.trim()
  const isLocal = /^(?:blob|data):/.test(url)
  if (!url || isLocal || underWay.has(key)) return
  underWay.add(key)
  try {
    if (await hasCachedImage(key)) return
    const { blob, cacheControl } = await downloadImageBlob(url)
    if (cacheControlForbidsStore(cacheControl)) return
    await storeCachedImage(key, blob, mimeType || blob.type || 'image/jpeg')
  } catch (error) {
    console.warn(`${logTag} warm failed:`, key, error)
  } finally {
    underWay.delete(key)
  }
}

interface DownloadedImage {
  blob: Blob
  cacheControl: string | null
}

async function downloadImageBlob(url: string): Promise<DownloadedImage> {
  const http = phoneHttp()
  if (!http) {
    const response = await fetch(url)
    refuseFailure(response.status)
    return { blob: await response.blob(), cacheControl: response.headers.get('Cache-Control') }
  }
  const answer = await requestNatively(http, { url, responseType: 'arraybuffer' })
  refuseFailure(answer.status)
  if (!(answer.data instanceof Uint8Array)) throw new Error('Image download brought no image')
  const type = headerIn(answer.headers, 'Content-Type') ?? 'image/jpeg'
  return {
    blob: new Blob([new Uint8Array(answer.data)], { type }),
    cacheControl: headerIn(answer.headers, 'Cache-Control'),
  }
}

function refuseFailure(status: number): void {
  if (!isSuccessStatus(status)) throw new Error(`Image download failed (${status})`)
}
