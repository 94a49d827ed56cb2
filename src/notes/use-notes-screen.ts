import { useCallback, useEffect, useRef, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { alertUser } from '@/foundation/ask'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useSplitLayout } from '@/foundation/layout/split-layout'
import { vaultFileKind } from '@/vault/files/vault-file-kind'
import { vaultBasename, vaultDirname } from '@/vault/files/vault-paths'
import { useFileActions } from './browser/file-actions/use-file-actions'
import type { VaultListEntry } from './browser/folder-entries'
import { useVaultSearch } from './browser/search/use-vault-search'
import { useNotesSync } from './browser/sync/use-notes-sync'
import { useFolderListing } from './browser/use-folder-listing'
import { useListingUpdates } from './browser/use-listing-updates'
import { useNotesBack } from './browser/use-notes-back'
import { useImageFiles } from './note/linked-files/use-image-files'
import { useOpenMedia } from './note/media/use-open-media'
import { useOpenNote } from './note/use-open-note'
import { useSlideOver } from './note/use-slide-over'
import type { SwitcherNote } from './quick-switcher-list'
import { isStillAwaited } from './still-awaited'

/** A note to open; another `ts` opens the same one again. */
export type FileTarget = { path: string; ts: number } | null

const SYNC_PATIENCE_MS = 10_000

/** Syncs at once, and ends with that cycle. */
function nextSync(
  client: Pick<MobileClient, 'onVaultSyncStatusChanged' | 'vaultSyncNow'>,
): Promise<void> {
  return new Promise((resolve) => {
    let isRunning = false
    const end = () => {
      clearTimeout(patience)
      stop()
      resolve()
    }
    const patience = setTimeout(end, SYNC_PATIENCE_MS)
    const stop = client.onVaultSyncStatusChanged(({ state }) => {
      if (state === 'syncing') isRunning = true
      else if (isRunning) end()
    })
    void client.vaultSyncNow()
  })
}

/** Brings the list, the open note or file, and what can be done with them together. */
export function useNotesScreen(initialFileTarget: FileTarget) {
  const client = useClient()
  const { t } = useI18n()
  const isSplit = useSplitLayout()
  const listing = useFolderListing()
  const { folder, setFolder } = listing
  const sync = useNotesSync(folder)
  const search = useVaultSearch()
  const [switcher, setSwitcher] = useState<{ notes: SwitcherNote[]; creates: boolean } | null>(null)

  const viewer = useOpenMedia()
  const { media } = viewer
  const view = useOpenNote({
    listedFolder: folder,
    openFile: (path, heading) => void openFile(path, heading),
    chooseNote: (paths) => setSwitcher({ notes: paths.map(switcherNote), creates: false }),
  })
  const { note, session, linked } = view

  /** Of several files asked for in a row the last one stays open, whichever is read first. */
  const asked = useRef(0)

  const openNote = async (...how: Parameters<typeof view.openNote>): Promise<void> => {
    const turn = ++asked.current
    if ((await view.openNote(...how)) && turn === asked.current) viewer.closeMedia()
  }

  /** Every way to a file leads here: what is no text is never opened as one. */
  async function openEntry(entry: Pick<VaultListEntry, 'path' | 'name' | 'size'>): Promise<void> {
    if (isText(entry.path)) return openNote(entry.path)
    const turn = ++asked.current
    if ((await viewer.openMedia(entry)) && turn === asked.current) await session.close()
  }

  async function openFile(path: string, heading?: string): Promise<void> {
    if (isText(path)) return openNote(path, 'preview', heading)
    const siblings = await client.vaultList(vaultDirname(path), false).catch(() => [])
    const listed = siblings.find((entry) => entry.path === path)
    await openEntry(listed ?? { path, name: vaultBasename(path), size: 0 })
  }

  const actions = useFileActions({
    folder,
    openNote,
    openPath: note?.path,
    openMode: note?.mode,
    renameImage: (path) => images.begin('rename', path),
    onDeleted,
  })
  const images = useImageFiles({ view, onDeleted })

  function onDeleted(path: string): void {
    session.forget(path)
    if (media?.path === path) viewer.closeMedia()
  }

  const noteLayer = useSlideOver({
    shown: note?.opening ?? null,
    isStill: isSplit,
    onClosed: () => void session.close(),
  })
  const mediaLayer = useSlideOver({
    shown: media?.url ?? null,
    isStill: isSplit,
    onClosed: viewer.closeMedia,
  })
  const requestCloseNote = useCallback(() => {
    // The last words are written while the note slides away.
    void session.saveNow()
    noteLayer.requestClose()
  }, [session, noteLayer.requestClose])

  const hasSideRail = useNotesBack({
    search: { isOpen: search.isShown, close: search.close },
    hasDialog: actions.dialog !== null,
    newEntry: { isOpen: actions.newEntry !== null, close: () => actions.setNewEntry(null) },
    media: { isOpen: media !== null, close: mediaLayer.requestClose },
    note: { isOpen: note !== null, close: requestCloseNote },
    isCovering: !isSplit,
    folder,
    goUp: listing.goUp,
  })

  const isCovered = !isSplit && (note !== null || media !== null)
  useListingUpdates(listing, isCovered)

  const latestOpenFile = useLatest(openFile)
  const opened = useRef(0)
  useEffect(() => {
    if (!initialFileTarget?.path || opened.current === initialFileTarget.ts) return
    opened.current = initialFileTarget.ts
    const find = async (written: string) => {
      const files = await linked.latest()
      // Chats know notes by their name alone.
      return files.at(written) ?? files.linked(written, { notePath: '', listedFolder: '' })[0]
    }
    const findSynced = async (written: string) => {
      const path = await find(written)
      if (path || (await client.getVaultSyncStatus()).mode === 'none') return path
      // An agent in the cloud may have written it a moment ago.
      await nextSync(client)
      return find(written)
    }
    const open = async (written: string) => {
      const turn = ++asked.current
      const finding = findSynced(written)
      if (!(await isStillAwaited(finding)) || turn !== asked.current) return
      const path = await finding
      if (!path) {
        await alertUser(
          t('vault.note_not_here', { name: vaultBasename(written).replace(/\.md$/i, '') }),
        )
        return
      }
      if (path.includes('/')) setFolder(vaultDirname(path))
      await latestOpenFile.current(path)
    }
    void open(initialFileTarget.path)
  }, [client, initialFileTarget, linked, setFolder, latestOpenFile, t])

  async function openSwitcher(): Promise<void> {
    const notes = await client.vaultNoteIndex().catch(() => [])
    setSwitcher({ notes, creates: true })
  }

  function refresh(): void {
    void listing.loadFiles()
    void client.vaultSyncNow()
  }

  return {
    isSplit,
    isCovered,
    refresh,
    hasSideRail,
    listing,
    sync,
    search,
    switcher,
    openSwitcher,
    closeSwitcher: () => setSwitcher(null),
    viewer,
    mediaLayer,
    view,
    noteLayer,
    requestCloseNote,
    openEntry,
    openFile,
    actions,
    images,
  }
}

const isText = (path: string) => ['note', 'text'].includes(vaultFileKind(path))

function switcherNote(path: string): SwitcherNote {
  const title = vaultBasename(path).replace(/\.md$/i, '')
  return { path, basename: title, title }
}
