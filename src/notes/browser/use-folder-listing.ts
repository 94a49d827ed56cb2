import { useCallback, useRef, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { vaultDirname } from '@/vault/files/vault-paths'
import { arrangeEntries, keepSameEntries, type VaultListEntry } from './folder-entries'

const NOTHING: readonly VaultListEntry[] = []
/** The way down to a folder and a few beside it. */
const REMEMBERED_FOLDERS = 20

/** The folder that the list shows, and what is in it. */
export function useFolderListing() {
  const client = useClient()
  const { locale } = useI18n()
  const [folder, setFolder] = useState('')
  /** What was in the folders that were shown last: seen again, they are there at once. */
  const known = useRef(new Map<string, readonly VaultListEntry[]>())

  const { data, loading, reload } = useLoad(folder, async () => {
    const before = known.current.get(folder) ?? NOTHING
    const entries = await client.vaultList(folder, false).then(
      (found) => keepSameEntries(before, arrangeEntries(found, folder, locale.resolved)),
      (error) => {
        console.error('[MobileVault] loadFiles failed', error)
        return NOTHING
      },
    )
    known.current.delete(folder)
    known.current.set(folder, entries)
    const [oldest = ''] = known.current.keys()
    if (known.current.size > REMEMBERED_FOLDERS) known.current.delete(oldest)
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
    /** Undefined until the folder has been read for the first time. */
    entries: data ?? known.current.get(folder),
    loading,
    /** Reads the folder again and keeps what is shown until then. */
    loadFiles: reload,
  }
}

export type FolderListing = ReturnType<typeof useFolderListing>
