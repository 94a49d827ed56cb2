import { useEffect, useRef } from 'react'
import { useClient } from '@/client/ClientProvider'
import { useLatest } from '@/foundation/async/use-latest'
import { changedPaths, type FileChange } from '@/vault/files/file-changes'
import { isWithinVaultPath } from '@/vault/files/vault-paths'
import type { FolderListing } from './use-folder-listing'

/** A sync or a move changes many files at a time. */
const GATHERING_MS = 100

/** Keeps the list in step with the vault. While a note lies over it, it waits. */
export function useListingUpdates(listing: FolderListing, isCovered: boolean): void {
  const client = useClient()
  const latest = useLatest({ listing, isCovered })
  const isOutdated = useRef(false)

  useEffect(() => {
    let gathering: ReturnType<typeof setTimeout> | undefined
    const update = () => {
      isOutdated.current = latest.current.isCovered
      if (!isOutdated.current) void latest.current.listing.loadFiles()
    }
    const updateSoon = () => {
      gathering ??= setTimeout(() => {
        gathering = undefined
        update()
      }, GATHERING_MS)
    }
    const stops = [
      client.onVaultFilesChanged((change) => {
        const { listing } = latest.current
        if (change.type === 'moved') listing.follow(change.path, change.newPath)
        if (changesList(change, listing)) updateSoon()
      }),
      // Only the sync knows which files the server has lost.
      client.onVaultSyncStatusChanged(({ state }) => state === 'idle' && updateSoon()),
      client.onVaultClaimStatusChanged(({ pendingClaim }) => pendingClaim || update()),
    ]
    return () => {
      clearTimeout(gathering)
      for (const stop of stops) stop()
    }
  }, [client, latest])

  useEffect(() => {
    if (isCovered || !isOutdated.current) return
    isOutdated.current = false
    void latest.current.listing.loadFiles()
  }, [isCovered, latest])
}

function changesList(
  change: FileChange,
  { folder, entries }: Pick<FolderListing, 'folder' | 'entries'>,
): boolean {
  const inside = folder && `${folder}/`
  const rowOf = (path: string) =>
    path.startsWith(inside) ? inside + path.slice(inside.length).split('/', 1)[0] : undefined
  return changedPaths(change).some((path) => {
    const row = rowOf(path)
    if (row === undefined) return isWithinVaultPath(folder, path)
    // What is written deep inside a folder doesn't change the folder's row.
    return row === path || !entries?.some((entry) => entry.path === row)
  })
}
