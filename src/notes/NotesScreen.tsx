/*
 * Puts the browser, the open note or media file and the dialogs on one page, all fed by the single
 * object that useNotesScreen returns. An entry chosen in the browser goes to the listing if it is
 * a folder and otherwise to that object's openEntry; the note and media layers then render from
 * what the object holds. File actions go through one dialog value whose kind picks the sheet, the
 * move dialog or the rename dialog. The component adds callbacks with a steady identity for the
 * rows, an early load of the editor and an attribute on the surrounding shell.
 */
import { useCallback, useEffect, useLayoutEffect, useRef } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconBook } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { FileActionSheet } from './browser/file-actions/FileActionSheet'
import { RenameDialog } from './browser/file-actions/RenameDialog'
import { VaultMoveDialog } from './browser/file-actions/VaultMoveDialog'
import type { VaultListEntry } from './browser/folder-entries'
import { NotesBrowser } from './browser/NotesBrowser'
import { ImageFileDialogs } from './note/linked-files/ImageFileDialogs'
import { MediaViewer } from './note/media/MediaViewer'
import { loadEditor, NoteView } from './note/NoteView'
import { QuickSwitcher } from './QuickSwitcher'
import { type FileTarget, useNotesScreen } from './use-notes-screen'

export interface NotesScreenProps {
  onOpenSyncSettings: () => void
  initialFileTarget: FileTarget
  maxSyncFileBytes: number
}

/** The list of notes, and above it what is open; side by side where they fit. */
export function NotesScreen({
  onOpenSyncSettings,
  initialFileTarget,
  maxSyncFileBytes,
}: NotesScreenProps) {
  const { t } = useI18n()
  const screen = useNotesScreen(initialFileTarget)
  const { isSplit, hasSideRail, listing, actions, view, viewer, noteLayer, mediaLayer } = screen
  const { note } = view
  const { media } = viewer
  const { dialog } = actions

  // The rows stay as they are while anything else on the screen changes.
  const latest = useLatest({ openEntry: screen.openEntry, openActions: actions.openActions })
  // Taken out of the listing so that the callback below depends on the setter alone and not on the
  // whole listing object.
  const { setFolder } = listing
  // Looks up the current handler when it is called, so its own identity changes only with
  // setFolder or the ref. With the handler itself as a dependency, the rows would get a new prop
  // each time that handler was recreated.
  const openEntry = useCallback(
    (entry: VaultListEntry) => {
      if (entry.isDirectory) setFolder(entry.path)
      else void latest.current.openEntry(entry)
    },
    [setFolder, latest],
  )
  const openActions = useCallback(
    (entry: VaultListEntry) => latest.current.openActions(entry),
    [latest],
  )

  // By the time the first note is edited, the editor is there.
  useEffect(() => {
    // This is only a preload, so a rejection is swallowed here and does not surface as an
    // unhandled one.
    const timer = setTimeout(() => void loadEditor().catch(() => undefined), 1000)
    // Leaving the screen within the first second cancels the load; one that has already begun runs
    // on.
    return () => clearTimeout(timer)
  }, [])

  // With neither a split layout nor a side rail, an open layer takes over the whole shell, bars
  // included.
  const isWhole = !isSplit && !hasSideRail
  const layerClass = (isClosing: boolean) => {
    // Conditions that do not hold leave false in the array, which the filter drops. A closing
    // layer gets "m-vault-detail is-closing" in the split layout, and "m-vault-detail is-over-list
    // m-covers-shell is-closing" where there is neither split nor rail.
    const states = [
      !isSplit && 'is-over-list',
      isWhole && 'm-covers-shell',
      isClosing && 'is-closing',
    ]
    return ['m-vault-detail', ...states].filter(Boolean).join(' ')
  }
  // The bars learn it from here: a style sheet that looks for it searches the whole app at each change.
  const page = useRef<HTMLDivElement>(null)
  // A layer that is closing is still rendered but no longer counts as open, so the bars are
  // released when the closing starts and not when it ends.
  const isOpen = (note && !noteLayer.isClosing) || (media && !mediaLayer.isClosing)
  const coversBars = isWhole && Boolean(isOpen)
  // A layout effect runs before the browser paints, so the bars and the layer change in the same
  // frame. An ordinary effect could show one frame with the old bars.
  useLayoutEffect(() => {
    const shell = page.current?.closest('.m-shell')
    shell?.toggleAttribute('data-note-covers-bars', coversBars)
    // The shell lies outside this component's markup and outlives it: without this cleanup the
    // attribute would stay behind after the screen is unmounted.
    return () => void shell?.removeAttribute('data-note-covers-bars')
  }, [coversBars])
  return (
    <div ref={page} className={`m-vault${isSplit ? ' is-split' : ''}`}>
      <NotesBrowser
        screen={screen}
        maxSyncFileBytes={maxSyncFileBytes}
        onOpenSyncSettings={onOpenSyncSettings}
        onOpenEntry={openEntry}
        onMore={openActions}
      />

      {note && (
        <section ref={noteLayer.layer} className={layerClass(noteLayer.isClosing)}>
          <NoteView
            view={view}
            note={note}
            onBack={hasSideRail ? undefined : screen.requestCloseNote}
            onImageLongPress={(source) => void screen.images.openImageActions(source)}
          />
        </section>
      )}
      {media && (
        <section ref={mediaLayer.layer} className={layerClass(mediaLayer.isClosing)}>
          <MediaViewer
            media={media}
            failed={viewer.failed}
            onFail={() => viewer.setFailed(true)}
            onBack={hasSideRail ? undefined : mediaLayer.requestClose}
            onDelete={() => void actions.deleteEntry(media.path, false)}
          />
        </section>
      )}
      {isSplit && !note && !media && (
        <section className="m-vault-detail">
          <Placeholder icon={<IconBook size={28} />} title={t('vault.empty.title')}>
            {t('vault.empty.body')}
          </Placeholder>
        </section>
      )}

      {dialog?.kind === 'actions' && (
        <FileActionSheet
          entry={dialog.entry}
          onChoose={(action) => actions.choose(action, dialog.entry)}
          onClose={actions.closeDialog}
        />
      )}
      {dialog?.kind === 'move' && (
        <VaultMoveDialog
          sourceItem={dialog.entry}
          onMoved={actions.closeDialog}
          onClose={actions.closeDialog}
        />
      )}
      {dialog?.kind === 'rename' && (
        <RenameDialog
          entry={dialog.entry}
          onRename={(name) => actions.rename(dialog.entry, name)}
          onClose={actions.closeDialog}
        />
      )}
      <ImageFileDialogs images={screen.images} />
      <QuickSwitcher
        isOpen={screen.switcher !== null}
        notes={screen.switcher?.notes ?? []}
        placeholder={t('vault.quick_switcher.placeholder')}
        emptyLabel={t('vault.quick_switcher.empty')}
        createLabel={(name) => t('vault.quick_switcher.create', { name })}
        onOpen={(path) => void screen.openFile(path)}
        onCreate={
          screen.switcher?.creates ? (name) => void actions.createNote(name, true) : undefined
        }
        onClose={screen.closeSwitcher}
      />
    </div>
  )
}
