import { useCallback, useEffect, useRef, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { useLatest } from '@/foundation/async/use-latest'
import { useSplitLayout } from '@/foundation/layout/split-layout'
import { vaultFileKind } from '@/vault/files/vault-file-kind'
import { vaultBasename, vaultDirname } from '@/vault/files/vault-paths'
import type { VaultListEntry } from './browser/folder-entries'
import { useFileActions } from './browser/use-file-actions'
import { useFolderListing } from './browser/use-folder-listing'
import { useListingUpdates } from './browser/use-listing-updates'
import { useNotesBack } from './browser/use-notes-back'
import { useNotesSync } from './browser/use-notes-sync'
import { useVaultSearch } from './browser/use-vault-search'
import { useImageFiles } from './note/use-image-files'
import { useOpenMedia } from './note/use-open-media'
import { useOpenNote } from './note/use-open-note'
import { useSlideOver } from './note/use-slide-over'
import type { SwitcherNote } from './quick-switcher-list'

/** A note to open; another `ts` opens the same one again. */
export type FileTarget = { path: string; ts: number } | null

/** Brings the list, the open note or file, and what can be done with them together. */
export function useNotesScreen(initialFileTarget: FileTarget) {
  const client = useClient()
  const isSplit = useSplitLayout()
  const listing = useFolderListing()
  const { folder, setFolder } = listing
  const sync = useNotesSync(folder)
  const search = useVaultSearch()
  const [switcher, setSwitcher] = useState<{ notes: SwitcherNote[]; creates: boolean } | null>(null)

  const media = useOpenMedia()
  const view = useOpenNote({
    listedFolder: folder,
    openFile: (path, heading) => void openFile(path, heading),
    chooseNote: (paths) => setSwitcher({ notes: paths.map(switcherNote), creates: false }),
  })
  const { note, session, linked } = view

  const openNote: typeof view.openNote = async (...how) => {
    await view.openNote(...how)
    media.closeMedia()
  }

  /** Every way to a file leads here: what is no text is never opened as one. */
  async function openEntry(entry: Pick<VaultListEntry, 'path' | 'name' | 'size'>): Promise<void> {
    if (['note', 'text'].includes(vaultFileKind(entry.path))) await openNote(entry.path)
    else if (await media.openMedia(entry)) await session.close()
  }

  async function openFile(path: string, heading?: string): Promise<void> {
    if (['note', 'text'].includes(vaultFileKind(path))) return openNote(path, 'preview', heading)
    const size = await client.syncManager.vaultFS.stat(path).then(
      (entry) => entry.size,
      () => 0,
    )
    await openEntry({ path, name: vaultBasename(path), size })
  }

  const actions = useFileActions({
    folder,
    openNote,
    openPath: note?.path,
    openMode: note?.mode,
    renameImage: (path) => images.beginRename(path, false),
    onDeleted,
  })
  const images = useImageFiles({ view, onRenamed: media.followMedia, onDeleted })

  function onDeleted(path: string): void {
    session.forget(path)
    if (media.media?.path === path) media.closeMedia()
  }

  const noteLayer = useSlideOver({
    shown: note?.opening ?? null,
    isStill: isSplit,
    onClosed: () => void session.close(),
  })
  const mediaLayer = useSlideOver({
    shown: media.media?.url ?? null,
    isStill: isSplit,
    onClosed: media.closeMedia,
  })
  const closeNote = useCallback(() => {
    // The last words are written while the note slides away.
    void session.saveNow()
    noteLayer.requestClose()
  }, [session, noteLayer.requestClose])

  const hasSideRail = useNotesBack({
    search: { isOpen: search.isShown, close: search.close },
    hasDialog: actions.dialog !== null,
    newEntry: { isOpen: actions.newEntry !== null, close: () => actions.setNewEntry(null) },
    media: { isOpen: media.media !== null, close: mediaLayer.requestClose },
    note: { isOpen: note !== null, close: closeNote },
    folder,
    goUp: listing.goUp,
  })

  const isCovered = !isSplit && (note !== null || media.media !== null)
  useListingUpdates(listing, isCovered)

  const latestOpenFile = useLatest(openFile)
  const opened = useRef(0)
  useEffect(() => {
    if (!initialFileTarget?.path || opened.current === initialFileTarget.ts) return
    opened.current = initialFileTarget.ts
    const open = async (written: string) => {
      const files = await linked.latest()
      // Chats know notes by their name alone.
      const reader = { notePath: '', listedFolder: '' }
      const path = files.at(written) ?? files.linked(written, reader)[0] ?? written
      if (path.includes('/')) setFolder(vaultDirname(path))
      await latestOpenFile.current(path)
    }
    void open(initialFileTarget.path)
  }, [initialFileTarget, linked, setFolder, latestOpenFile])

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
    media,
    mediaLayer,
    view,
    noteLayer,
    closeNote,
    openNote,
    openEntry,
    openFile,
    actions,
    images,
  }
}

function switcherNote(path: string): SwitcherNote {
  const title = vaultBasename(path).replace(/\.md$/i, '')
  return { path, basename: title, title }
}
