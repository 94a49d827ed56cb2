import { useCallback, useEffect, useRef, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { alertUser } from '@/foundation/ask'
import { errorText } from '@/foundation/async/error-text'
import { vaultFileKind } from '@/vault/files/vault-file-kind'
import { movedVaultPath, vaultBasename } from '@/vault/files/vault-paths'
import { revokeMediaUrl } from './media-urls'

export interface VaultOpenMedia {
  path: string
  name: string
  size: number
  category: ReturnType<typeof vaultFileKind>
  url: string
}

type MediaFile = Pick<VaultOpenMedia, 'path' | 'name' | 'size'>

/** The file in the media viewer. */
export function useOpenMedia() {
  const client = useClient()
  const [media, setMedia] = useState<VaultOpenMedia | null>(null)
  const [failed, setFailed] = useState(false)
  const newest = useRef(0)

  const url = media?.url
  useEffect(() => {
    if (url) return () => revokeMediaUrl(url)
  }, [url])

  // The file, or a folder above it, gets another path.
  useEffect(
    () =>
      client.onVaultFilesChanged((change) => {
        if (change.type !== 'moved') return
        setMedia((shown) => {
          const path = shown && movedVaultPath(shown.path, change.path, change.newPath)
          return path ? { ...shown, path, name: vaultBasename(path) } : shown
        })
      }),
    [client],
  )

  /** Resolves to whether it is open: not when the user has gone on to something else by then. */
  const openMedia = useCallback(
    async ({ path, name, size }: MediaFile): Promise<boolean> => {
      const turn = ++newest.current
      try {
        const url = await client.vaultGetMediaUrl(path)
        if (turn !== newest.current) {
          revokeMediaUrl(url)
          return false
        }
        setMedia({ path, name, size, category: vaultFileKind(name), url })
        setFailed(false)
        return true
      } catch (error) {
        if (turn === newest.current) void alertUser(errorText(error) || 'Failed to load media')
        return false
      }
    },
    [client],
  )

  const closeMedia = useCallback(() => {
    newest.current++
    setMedia(null)
  }, [])

  return { media, failed, setFailed, openMedia, closeMedia }
}
