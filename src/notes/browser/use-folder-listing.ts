import { useCallback, useRef, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { vaultDirname } from '@/vault/files/vault-paths'
import { arrangeEntries, keepSameEntries, type VaultListEntry } from './folder-entries'

const NOTHING: readonly VaultListEntry[] = []

/** The folder that the list shows, and what is in it. */
export function useFolderListing() {
  const client = useClient()
  const { locale } = useI18n()
  const [folder, setFolder] = useState('')
  const shown = useRef({ folder, entries: NOTHING })

  const { data, loading, reload } = useLoad(folder, async () => {
    const before = shown.current.folder === folder ? shown.current.entries : NOTHING
    const entries = await client.vaultList(folder, false).then(
      (found) => keepSameEntries(before, arrangeEntries(found, folder, locale.resolved)),
      (error) => {
        console.error('[MobileVault] loadFiles failed', error)
        return NOTHING
      },
    )
    shown.current = { folder, entries }
    return entries
  })

  const goUp = useCallback(() => setFolder(vaultDirname), [])
  /** The folder, or one above it, has a new path. */
  const follow = useCallback((oldPath: string, newPath: string) => {
    setFolder((current) =>
      current === oldPath || current.startsWith(`${oldPath}/`)
        ? newPath + current.slice(oldPath.length)
        : current,
    )
  }, [])

  return {
    folder,
    setFolder,
    goUp,
    follow,
    /** Undefined until the folder has been read. */
    entries: data,
    loading,
    /** Reads the folder again and keeps what is shown until then. */
    loadFiles: reload,
  }
}

export type FolderListing = ReturnType<typeof useFolderListing>
