import { lazy, Suspense, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconPencil } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { builtinVaultFolderOf } from '@/vault/files/builtin-vault-folders'
import { vaultFileKind } from '@/vault/files/vault-file-kind'
import { vaultBasename } from '@/vault/files/vault-paths'
import { MarkdownNotePreview } from '../preview/MarkdownNotePreview'
import { DetailHeader } from './DetailHeader'
import type { OpenNoteView } from './use-open-note'
import type { OpenNote } from './writing/note-session'
import './note.css'

export const loadEditor = () => import('../editor/VaultEditor')
const VaultEditor = lazy(async () => ({ default: (await loadEditor()).VaultEditor }))

interface NoteViewProps {
  view: OpenNoteView
  note: OpenNote
  /** Absent where the side rail leads back. */
  onBack?: () => void
  onImageLongPress: (source: string) => void
}

export function NoteView({ view, note, onBack, onImageLongPress }: NoteViewProps) {
  const { t } = useI18n()
  const isEditing = note.mode === 'edit'
  const isMarkdown = vaultFileKind(note.path) === 'note'
  const { editorMode, setEditorMode } = view
  const [shownMode, otherMode] =
    editorMode === 'live'
      ? [t('vault.mode.live'), t('vault.mode.source')]
      : [t('vault.mode.source'), t('vault.mode.live')]

  return (
    <>
      <DetailHeader
        title={vaultBasename(note.path).replace(/\.md$/, '')}
        state={
          <span className={`m-save-state is-${note.isSaved ? 'saved' : 'saving'}`}>
            {t(note.isSaved ? 'mobile.vault.saved' : 'mobile.vault.saving')}
          </span>
        }
        onBack={onBack}
      >
        {isEditing && isMarkdown && (
          <button
            type="button"
            className="m-button is-small"
            title={otherMode}
            // The text keeps the cursor, and the phone its keyboard.
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => setEditorMode(editorMode === 'live' ? 'source' : 'live')}
          >
            {shownMode}
          </button>
        )}
        {!note.isReadOnly && (
          <button
            type="button"
            className="m-button is-small is-primary"
            onClick={() => void view.switchMode()}
          >
            {t(isEditing ? 'mobile.vault.preview' : 'mobile.vault.edit')}
          </button>
        )}
      </DetailHeader>
      {isEditing ? (
        <Suspense fallback={<div className="m-note-page" />}>
          {/* Kept when the open note gets another name, so that undo goes on. */}
          <NoteEditor key={note.opening} view={view} note={note} isMarkdown={isMarkdown} />
        </Suspense>
      ) : (
        <NotePage
          key={note.opening}
          view={view}
          note={note}
          isMarkdown={isMarkdown}
          onImageLongPress={onImageLongPress}
        />
      )}
    </>
  )
}

interface PageProps {
  view: OpenNoteView
  note: OpenNote
  isMarkdown: boolean
}

function NoteEditor({ view, note, isMarkdown }: PageProps) {
  // From here on the editor has the newest text; what comes from elsewhere is handed to it.
  const [content] = useState(note.text)
  return (
    <div className="m-note-editor">
      <VaultEditor
        ref={view.attachEditor}
        content={content}
        startsAtEnd={note.startsWriting}
        mode={isMarkdown ? view.editorMode : 'plain'}
        vaultFiles={view.linked.files.notes}
        linkedNotes={view.linkedNotes}
        onChange={(text) => view.session.typed(text)}
        onWikilinkClick={(target) => void view.openWikilink(target)}
        imageResolver={view.mediaResolver}
      />
    </div>
  )
}

function NotePage({
  view,
  note,
  isMarkdown,
  onImageLongPress,
}: PageProps & Pick<NoteViewProps, 'onImageLongPress'>) {
  const { t } = useI18n()
  const isBuiltinReadOnly = builtinVaultFolderOf(note.path)?.defaultReadOnly
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
    <div ref={view.page} className="m-note-page" tabIndex={0}>
      {isBuiltinReadOnly && <p className="m-note-hint">{t('vault.builtin_readonly_hint')}</p>}
      {!note.text.trim() ? (
        <Placeholder
          action={
            <button
              type="button"
              className="m-button is-primary"
              onClick={() => void view.switchMode()}
            >
              <IconPencil size={18} />
              {t('mobile.vault.start_editing')}
            </button>
          }
        >
          {t('mobile.vault.empty_note')}
        </Placeholder>
      ) : isMarkdown ? (
        <MarkdownNotePreview
          content={note.text}
          mediaResolver={view.mediaResolver}
          onWikilinkClick={view.openWikilink}
          isLinkMissing={view.isLinkMissing}
          onImageLongPress={onImageLongPress}
        />
      ) : (
        <pre className="m-note-plain">{note.text}</pre>
      )}
    </div>
  )
}
