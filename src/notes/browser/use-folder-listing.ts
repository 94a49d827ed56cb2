import { useCallback, useContext, useEffect, useReducer, useRef, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { useLatest } from '@/foundation/async/use-latest'
import { useLoad } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { ActivePaneContext } from '@/foundation/layout/back-handlers'
import { movedVaultPath, vaultDirname } from '@/vault/files/vault-paths'
import { arrangeEntries, keepSameEntries, type VaultListEntry } from './folder-entries'

const NOTHING: readonly VaultListEntry[] = []
/** Those that a list shows, and the way down to them. */
const REMEMBERED_FOLDERS = 60
const FOLDERS_AHEAD = 50
/** Who knows where to go has gone by then, and isn't kept waiting. */
const LOOKING_MS = 700

/** The folder that the list shows, and what is in it. */
export function useFolderListing() {
  const client = useClient()
  const { locale } = useI18n()
  const [folder, setFolder] = useState('')
  /** What was in the folders that were read last: opened, they are there at once. */
  const known = useRef(new Map<string, readonly VaultListEntry[]>())

  const read = async (folder: string) => {
    const found = await client.vaultList(folder, false)
    const before = known.current.get(folder) ?? NOTHING
    const entries = keepSameEntries(before, arrangeEntries(found, folder, locale.resolved))
    known.current.delete(folder)
    known.current.set(folder, entries)
    const [oldest = ''] = known.current.keys()
    if (known.current.size > REMEMBERED_FOLDERS) known.current.delete(oldest)
    return entries
  }

  const ahead = useRef<{ folder: string; done: Promise<unknown> }>(undefined)
  const [, showKnown] = useReducer((turn: number) => turn + 1, 0)
  const { data, loading, reload } = useLoad(folder, async () => {
    // Two readings at a time would make the user wait for both.
    if (ahead.current?.folder === folder) {
      await ahead.current.done
      showKnown()
    }
    return read(folder).catch((error) => {
      console.error('[MobileVault] loadFiles failed', error)
      return NOTHING
    })
  })

  // Ten thousand notes take half a second to read. While the user looks at the list, there is time.
  const isActive = useContext(ActivePaneContext)
  const latestRead = useLatest(read)
  useEffect(() => {
    if (!isActive || !data) return
    let isWanted = true
    const readAhead = async () => {
      const folders = data.filter((entry) => entry.isDirectory).slice(0, FOLDERS_AHEAD)
      for (const { path } of folders) {
        if (!isWanted) return
        if (known.current.has(path)) continue
        ahead.current = { folder: path, done: latestRead.current(path).catch(() => NOTHING) }
        await ahead.current.done
        ahead.current = undefined
      }
    }
    const timer = setTimeout(() => void readAhead(), LOOKING_MS)
    return () => {
      isWanted = false
      clearTimeout(timer)
    }
  }, [isActive, data, latestRead])

  const goUp = useCallback(() => setFolder(vaultDirname), [])
  /** The folder, or one above it, has a new path. */
  const follow = useCallback((oldPath: string, newPath: string) => {
    setFolder((current) => movedVaultPath(current, oldPath, newPath) ?? current)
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
