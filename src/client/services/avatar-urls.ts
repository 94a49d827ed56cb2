import type { CloudAuth } from '@/api/http/client-headers'
import { type AvatarState, avatarCacheKey } from '@/api/media/avatar-state'
import { warmAvatarCache } from '@/api/media/media-cache-warming'
import { readCachedImage } from '@/api/media/media-image-cache'
import { resolveMediaUrl } from '@/api/media/media-resolver'
import {
  getDisplayUrlForKey,
  isMediaRefUncacheable,
  setDisplayUrlForKey,
} from '@/api/media/media-url-cache'
import type { Account } from '../account/account'

/** The pictures of users and orbels. */
export interface AvatarUrlMembers {
  /** A URL that shows the picture; null when there is none to show. */
  resolveAvatarUrl(avatar: AvatarState | null | undefined): Promise<string | null>
}

export function avatarUrlMembers(account: Pick<Account, 'auth'>): AvatarUrlMembers {
  /** Only the stored copy is remembered: the server's URLs expire, and leave a blank avatar. */
  async function findDisplayUrl(cacheKey: string, ref: string, auth: CloudAuth): Promise<string> {
    const stored = await readCachedImage(cacheKey).catch(() => null)
    if (stored) {
      setDisplayUrlForKey(cacheKey, stored)
      return stored
    }
    const url = await resolveMediaUrl(ref, auth, { cacheKey })
    if (!isMediaRefUncacheable(ref)) void warmAvatarCache(cacheKey, url)
    return url
  }

  /** Searches under way: every message of a chat shows the same avatar. */
  const searches = new Map<string, Promise<string>>()

  function findOnce(cacheKey: string, ref: string, auth: CloudAuth): Promise<string> {
    const search =
      searches.get(cacheKey) ??
      findDisplayUrl(cacheKey, ref, auth).finally(() => searches.delete(cacheKey))
    searches.set(cacheKey, search)
    return search
  }

  return {
    async resolveAvatarUrl(avatar) {
      const auth = account.auth()
      const cacheKey = avatarCacheKey(avatar)
      if (!avatar?.ref || !cacheKey || !auth) return null
      try {
        return getDisplayUrlForKey(cacheKey) ?? (await findOnce(cacheKey, avatar.ref, auth))
      } catch {
        return null
      }
    },
  }
}
