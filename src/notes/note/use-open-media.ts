import { useCallback, useEffect, useRef, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { tell } from '@/foundation/ask'
import { vaultFileKind } from '@/vault/files/vault-file-kind'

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
  const wanted = useRef('')

  const url = media?.url
  useEffect(() => {
    if (url?.startsWith('blob:')) return () => URL.revokeObjectURL(url)
  }, [url])

  /** Resolves to whether it is open. */
  const openMedia = useCallback(
    async ({ path, name, size }: MediaFile): Promise<boolean> => {
      wanted.current = path
      try {
        const url = await client.vaultGetMediaUrl(path)
        if (wanted.current !== path) return false
        setMedia({ path, name, size, category: vaultFileKind(name), url })
        setFailed(false)
        return true
      } catch (error) {
        void tell((error instanceof Error && error.message) || 'Failed to load media')
        return false
      }
    },
    [client],
  )

  const closeMedia = useCallback(() => {
    wanted.current = ''
    setMedia(null)
  }, [])
  /** It has another name now. */
  const followMedia = useCallback((oldPath: string, path: string) => {
    setMedia((shown) =>
      shown?.path === oldPath
        ? { ...shown, path, name: path.slice(path.lastIndexOf('/') + 1) }
        : shown,
    )
  }, [])

  return { media, failed, setFailed, openMedia, closeMedia, followMedia }
}
