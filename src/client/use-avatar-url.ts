import { useEffect, useState } from 'react'
import { type AvatarState, avatarCacheKey } from '@/api/media/avatar-state'
import { getCachedMediaUrl, getDisplayUrlForKey } from '@/api/media/media-url-cache'
import { useClient } from './ClientProvider'

/** The URL of a picture as soon as it is known; what was shown before stays if asking fails. */
export function useAvatarUrl(avatar: AvatarState | null | undefined): string | null {
  const client = useClient()
  const key = avatarCacheKey(avatar)
  const [found, setFound] = useState<{ key: string; url: string } | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the avatar's content
  useEffect(() => {
    if (!key) return
    let current = true
    client.resolveAvatarUrl(avatar).then(
      (url) => {
        if (current && url) setFound({ key, url })
      },
      () => {},
    )
    return () => {
      current = false
    }
  }, [client, key])

  if (!key) return null
  return found?.key === key ? found.url : rememberedUrl(key)
}

/** The stored copy, or else the server's URL while that is valid. */
const rememberedUrl = (cacheKey: string) =>
  getDisplayUrlForKey(cacheKey) ?? getCachedMediaUrl(cacheKey)
