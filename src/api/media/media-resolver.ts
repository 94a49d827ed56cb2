import { asPlainObject, asText, nonEmptyTrimmed } from '@/foundation/values/json-values'
import { phoneHttp } from '@/platform/host'
import { requestAccount } from '../account/account-request'
import { type CloudAuth, cloudAuthHeaders } from '../http/client-headers'
import { serverErrorText } from '../http/http-result'
import { fetchAnswer } from '../http/request'
import { joinServerUrl } from '../http/server-url'
import { cacheControlForbidsStore, readCachedImage } from './media-image-cache'
import {
  forgetCachedMediaUrl,
  getCachedMediaUrl,
  imageCacheKey,
  isMediaRefUncacheable,
  type MediaCacheOptions,
  markMediaRefUncacheable,
  type ShownImage,
  setCachedMediaUrl,
} from './media-url-cache'

/** How long a URL counts as valid whose answer doesn't say. */
const MEDIA_URL_DEFAULT_TTL_MS = 55 * 60 * 1000

/** Asks the server for a URL that shows the media file of this ref for a while. */
export async function resolveMediaUrl(
  mediaRef: string,
  auth: CloudAuth,
  options: MediaCacheOptions = {},
): Promise<string> {
  const ref = mediaRef.trim()
  if (!ref) throw new Error('Missing media ref')
  const known = getCachedMediaUrl(ref, options)
  if (known) return known

  const answer = await requestMediaUrl(ref, auth)
  const url = nonEmptyTrimmed(answer.url)
  if (!url) throw new Error('Media resolve response missing url')
  if (answer.cacheable === false || cacheControlForbidsStore(asText(answer.cacheControl))) {
    markMediaRefUncacheable(ref)
  } else {
    const expiresAt =
      Date.parse(asText(answer.expiresAt) ?? '') || Date.now() + MEDIA_URL_DEFAULT_TTL_MS
    setCachedMediaUrl(ref, { url, expiresAt }, options)
  }
  return url
}

async function requestMediaUrl(ref: string, auth: CloudAuth): Promise<Record<string, unknown>> {
  const query = new URLSearchParams({ ref, format: 'json' })
  const url = joinServerUrl(auth.webUrl, `/api/client/media/resolve?${query}`)
  const headers = cloudAuthHeaders(auth, { Accept: 'application/json' })
  const result = await (phoneHttp() ? requestAccount : fetchAnswer)({ url, headers })
  if (result.ok) return asPlainObject(result.data) ?? {}
  const fixedText = result.status ? `Failed to resolve media (${result.status})` : result.error
  throw new Error(serverErrorText(result.data) ?? fixedText)
}

let currentAuth: () => CloudAuth | null = () => null

/** Lets media be shown without handing the account through every screen. */
export function registerMediaAuthProvider(provider: () => CloudAuth | null): void {
  currentAuth = provider
}

/** `fresh` asks the server even when a URL is known, for one that stopped working. */
export async function resolveSignedInMediaUrl(
  ref: string,
  { fresh = false } = {},
): Promise<string> {
  const auth = currentAuth()
  if (!auth) throw new Error('Sign in required')
  if (fresh) forgetCachedMediaUrl(ref)
  return resolveMediaUrl(ref, auth)
}

export interface MediaDisplayResolver {
  getDisplayUrl(image: ShownImage): Promise<string>
}

const displayResolver: MediaDisplayResolver = {
  async getDisplayUrl(image) {
    const inline = inlineImageDisplayUrl(image)
    if (inline) return inline
    const ref = image.ref?.trim()
    if (!ref) throw new Error('Image has no display source')
    const cacheKey = imageCacheKey(image)
    const mayBeKept = !isMediaRefUncacheable(ref)
    // Without its store a browser still shows what the server sends.
    const kept = mayBeKept ? await readCachedImage(cacheKey).catch(() => null) : null
    if (kept) return kept
    const auth = currentAuth()
    if (!auth) throw new Error('Sign in required to load cloud images')
    return resolveMediaUrl(ref, auth, { cacheKey })
  },
}

export function getMediaDisplayResolver(): MediaDisplayResolver {
  return displayResolver
}

/** The URL of an image that came with its data; null for one that the server keeps. */
export function inlineImageDisplayUrl(image: ShownImage): string | null {
  if (image.ref?.trim()) return null
  const base64 = image.base64?.trim()
  if (base64) return `data:${image.mimeType || 'image/jpeg'};base64,${base64}`
  return image.url?.trim() || null
}
