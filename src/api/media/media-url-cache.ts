import type { MessageImage } from '@/foundation/records/chat-records'
import { type AvatarState, avatarCacheKey } from './avatar-state'

/** A URL that is about to expire is no longer handed out: what shows it may load it later. */
const MEDIA_URL_REUSE_MARGIN_MS = 5 * 60 * 1000

interface MediaUrlCacheEntry {
  url: string
  expiresAt: number
}

const mediaUrls = new Map<string, MediaUrlCacheEntry>()
const uncacheableRefs = new Set<string>()
const displayUrls = new Map<string, string>()

/** Pictures with a life of their own, such as avatars, are remembered under their own key. */
export interface MediaCacheOptions {
  cacheKey?: string
}

export interface ShownImage extends Partial<MessageImage> {
  /** Of a file that an agent may write anew under the same ref. */
  revision?: string
}

/** Names the picture itself; empty for one that the server doesn't keep. */
export function imageCacheKey({ ref = '', revision }: ShownImage): string {
  return ref.trim() && revision ? `${ref.trim()}@${revision}` : ref.trim()
}

const keyOf = (ref: string, { cacheKey }: MediaCacheOptions) => cacheKey?.trim() || ref.trim()

export function getCachedMediaUrl(ref: string, options: MediaCacheOptions = {}): string | null {
  const known = mediaUrls.get(keyOf(ref, options))
  return known && known.expiresAt > Date.now() + MEDIA_URL_REUSE_MARGIN_MS ? known.url : null
}

export function setCachedMediaUrl(
  ref: string,
  mediaUrl: MediaUrlCacheEntry,
  options: MediaCacheOptions = {},
): void {
  mediaUrls.set(keyOf(ref, options), mediaUrl)
  uncacheableRefs.delete(ref.trim())
}

export function forgetCachedMediaUrl(key: string): void {
  mediaUrls.delete(key.trim())
  uncacheableRefs.delete(key.trim())
}

export function forgetAllMediaUrls(): void {
  mediaUrls.clear()
  uncacheableRefs.clear()
}

/** Neither the URL nor the picture may be kept, until the server says otherwise. */
export function markMediaRefUncacheable(ref: string): void {
  mediaUrls.delete(ref.trim())
  uncacheableRefs.add(ref.trim())
}

export function isMediaRefUncacheable(ref: string): boolean {
  return uncacheableRefs.has(ref.trim())
}

/** The URL last shown for an avatar, so that the next view of it draws at once. */
export function getDisplayUrlForKey(cacheKey: string | null): string | null {
  return displayUrls.get(cacheKey ?? '') ?? null
}

/** An empty URL forgets the key. */
export function setDisplayUrlForKey(cacheKey: string | null, url: string): void {
  if (!cacheKey) return
  if (url.trim()) displayUrls.set(cacheKey, url.trim())
  else displayUrls.delete(cacheKey)
}

/** Forgets the URLs of an avatar that was replaced or whose account signed out. */
export function invalidateAvatarCaches(avatar: AvatarState | null | undefined): void {
  const cacheKey = avatarCacheKey(avatar)
  if (!avatar?.ref || !cacheKey) return
  forgetCachedMediaUrl(cacheKey)
  forgetCachedMediaUrl(avatar.ref)
  displayUrls.delete(cacheKey)
}
