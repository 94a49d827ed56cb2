/*
 * Renders the current folder from the screen object it is given, and its buttons call back into
 * that object. Below the header, sync state and notices, the body shows one of four things, tested
 * in this order: search results, the loading text, the empty-folder message, the file list. Rows
 * open through onOpenEntry, while search hits and conflicts go straight to the screen. It keeps no
 * state of its own.
 */
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import {
  IconChevronLeft,
  IconFilePlus,
  IconFolder,
  IconFolderPlus,
  IconList,
  IconRefresh,
  IconSearch,
} from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { vaultBasename } from '@/vault/files/vault-paths'
import type { useNotesScreen } from '../use-notes-screen'
import { FileList } from './FileList'
import type { VaultListEntry } from './folder-entries'
import { NewEntryRow } from './NewEntryRow'
import { VaultSearchForm, VaultSearchResults } from './search/VaultSearch'
import { SyncBar } from './sync/SyncBar'
import { VaultSyncNotices } from './sync/VaultSyncNotices'

interface NotesBrowserProps {
  /**
   * Typed from the hook's return value, so a change there is checked against the uses here.
   */
  screen: ReturnType<typeof useNotesScreen>
  maxSyncFileBytes: number
  onOpenSyncSettings: () => void
  onOpenEntry: (entry: VaultListEntry) => void
  onMore: (entry: VaultListEntry) => void
}

/** One folder of the notes, with the ways to find, make and synchronise them. */
export function NotesBrowser({
  screen,
  maxSyncFileBytes,
  onOpenSyncSettings,
  onOpenEntry,
  onMore,
}: NotesBrowserProps) {
  const { t } = useI18n()
  const { listing, sync, search, actions, isSplit } = screen
  // An empty folder string is the root, where back button, title and breadcrumbs are left out.
  // Missing entries mean still loading, as opposed to an empty array. The folder is also the key
  // of the file list, so entering another folder mounts a fresh list and does not carry over the
  // old scroll position.
  const { folder, entries } = listing
  // Doubles as the key of the new-entry row: switching from "file" to "folder" mounts a new row
  // and drops a half-typed name. Closing the row sets it to null.
  const { newEntry } = actions
  // Counts within the folder on display only, and is 0 while its entries are loading.
  const missingCount = entries?.filter((entry) => entry.remoteMissing).length ?? 0
  // A row is marked only in the split layout, where the open file stands beside the list. If both
  // a media file and a note are set, the media file wins.
  const selectedPath = isSplit ? (screen.viewer.media ?? screen.view.note)?.path : undefined

  const openConflict = (path: string) => {
    // The conflict may concern a file outside the folder on display, so it need not be among the
    // entries.
    const listed = entries?.find((entry) => entry.path === path)
    // For such a file a minimal entry is built from the path alone, with 0 standing in for the
    // size that is not known here.
    void screen.openEntry(listed ?? { path, name: vaultBasename(path), size: 0 })
  }
  return (
    <div className="m-vault-browser" inert={screen.isCovered}>
      <header className="m-vault-header">
        {folder && !screen.hasSideRail && (
          <IconButton label={t('mobile.link_viewer.back')} onClick={listing.goUp}>
            <IconChevronLeft size={22} />
          </IconButton>
        )}
        {folder && <h2 className="m-vault-title">{vaultBasename(folder)}</h2>}
        <IconButton label={t('vault.search')} aria-pressed={search.isOpen} onClick={search.toggle}>
          <IconSearch size={20} />
        </IconButton>
        <IconButton
          label={t('vault.quick_switcher.hint')}
          onClick={() => void screen.openSwitcher()}
        >
          <IconList size={20} />
        </IconButton>
        <IconButton label={t('vault.new_note')} onClick={() => actions.setNewEntry('file')}>
          <IconFilePlus size={20} />
        </IconButton>
        <IconButton label={t('vault.new_folder')} onClick={() => actions.setNewEntry('folder')}>
          <IconFolderPlus size={20} />
        </IconButton>
        <IconButton label={t('mobile.vault.refresh')} onClick={screen.refresh}>
          <IconRefresh size={20} />
        </IconButton>
      </header>
      {search.isOpen && <VaultSearchForm search={search} />}
      <SyncBar {...sync} missingCount={missingCount} onOpenSyncSettings={onOpenSyncSettings} />
      <VaultSyncNotices
        // An agent on this device can be in conflict with the user, too.
        status={sync.syncOn ? sync.status : { conflicts: sync.status.conflicts }}
        onOpen={openConflict}
      />
      {folder && <Breadcrumbs folder={folder} onOpen={listing.setFolder} />}
      {newEntry && (
        <NewEntryRow
          key={newEntry}
          mode={newEntry}
          onCreate={actions.create}
          onClose={() => actions.setNewEntry(null)}
        />
      )}

      {search.results ? (
        <VaultSearchResults search={search} onOpen={(path) => void screen.openFile(path)} />
      ) : !entries ? (
        <Placeholder>{t('vault.loading')}</Placeholder>
      ) : entries.length === 0 ? (
        <EmptyFolder syncOn={sync.syncOn} onOpenSyncSettings={onOpenSyncSettings} />
      ) : (
        <FileList
          key={folder}
          entries={entries}
          selectedPath={selectedPath}
          maxSyncFileBytes={maxSyncFileBytes}
          onOpen={onOpenEntry}
          onMore={onMore}
        />
      )}
    </div>
  )
}

/**
 * Needs a non-empty folder, which the caller checks: splitting an empty string yields one blank
 * name and would show a nameless crumb after the root.
 */
function Breadcrumbs({ folder, onOpen }: { folder: string; onOpen: (folder: string) => void }) {
  const { t } = useI18n()
  const names = folder.split('/')
  return (
    <div className="m-breadcrumbs">
      <button type="button" onClick={() => onOpen('')}>
        {t('vault.root')}
      </button>
      {names.map((name, index) => {
        // Each crumb leads to the path up to and including its name: in "Work/Plans/Old", index 1
        // gives "Work/Plans". The path also serves as the key, because names can repeat, as in
        // "a/a". Only the last crumb equals the folder itself, and it is plain text, not a button.
        const path = names.slice(0, index + 1).join('/')
        return (
          <span key={path}>
            <span aria-hidden="true">/</span>
            {path === folder ? (
              <span aria-current="location">{name}</span>
            ) : (
              <button type="button" onClick={() => onOpen(path)}>
                {name}
              </button>
            )}
          </span>
        )
      })}
    </div>
  )
}

/**
 * Explains an empty list in two ways: with sync on the folder simply has nothing in it, with sync
 * off the text is about enabling sync and a button leads to the settings.
 */
function EmptyFolder({
  syncOn,
  onOpenSyncSettings,
}: {
  syncOn: boolean
  onOpenSyncSettings: () => void
}) {
  const { t } = useI18n()
  return (
    <Placeholder
      icon={<IconFolder size={28} />}
      action={
        syncOn ? undefined : (
          <button type="button" className="m-button" onClick={onOpenSyncSettings}>
            {t('mobile.vault.open_settings')}
          </button>
        )
      }
    >
      {t(syncOn ? 'mobile.vault.empty_folder' : 'mobile.vault.enable_sync')}
    </Placeholder>
  )
}
