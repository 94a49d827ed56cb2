import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose, IconFile, IconPencil, IconTrash } from '@/foundation/widgets/icons'
import { Row } from '@/foundation/widgets/Row'
import { TextField } from '@/foundation/widgets/TextField'
import { SheetTitle } from '@/notes/browser/file-actions/SheetTitle'
import { vaultBasename } from '@/vault/files/vault-paths'
import type { ImageDeletion, ImageFiles, ImageRename } from './use-image-files'

/** What comes after a long press on a picture. One of them is open at a time. */
export function ImageFileDialogs({ images }: { images: ImageFiles }) {
  const { pressed, task, asksAboutOthers } = images
  if (pressed) return <ImageActions images={images} path={pressed.path} />
  if (task && asksAboutOthers) return <OtherNotesDialog images={images} task={task} />
  if (task?.mode === 'rename') return <RenameDialog images={images} task={task} />
  if (task?.mode === 'delete') return <DeleteDialog images={images} task={task} />
  return null
}

function ImageActions({ images, path }: { images: ImageFiles; path: string }) {
  const { t } = useI18n()
  return (
    <ModalDialog
      kind="sheet"
      title={<SheetTitle icon={<IconFile kind="image" />} name={vaultBasename(path)} path={path} />}
      onClose={images.closeActions}
    >
      <div className="m-sheet-actions">
        <Row
          icon={<IconPencil />}
          title={t('vault.rename_image')}
          onClick={() => void images.begin('rename', path)}
        />
        <Row
          danger
          icon={<IconTrash />}
          title={t('vault.delete_image')}
          onClick={() => void images.begin('delete', path)}
        />
      </div>
    </ModalDialog>
  )
}

function RenameDialog({ images, task }: { images: ImageFiles; task: ImageRename }) {
  const { t } = useI18n()
  return (
    <ModalDialog
      title={t('vault.image_rename.title')}
      busy={images.busy}
      onClose={images.close}
      actions={
        <DialogButtons
          images={images}
          label={t('vault.image_rename.confirm')}
          disabled={!task.name.trim()}
        />
      }
    >
      <form
        className="m-dialog-texts"
        onSubmit={(event) => {
          event.preventDefault()
          void images.confirm()
        }}
      >
        <code>{task.path}</code>
        <OtherNotes task={task} />
        <TextField
          label={t('vault.image_rename.body')}
          autoFocus
          autoCapitalize="off"
          value={task.name}
          onChange={(event) => images.rename(event.target.value)}
        />
      </form>
    </ModalDialog>
  )
}

function DeleteDialog({ images, task }: { images: ImageFiles; task: ImageDeletion }) {
  const { t } = useI18n()
  return (
    <ModalDialog
      title={t('vault.image_delete.title')}
      busy={images.busy}
      onClose={images.close}
      actions={<DialogButtons images={images} label={t('vault.delete')} danger />}
    >
      <div className="m-dialog-texts">
        <code>{task.path}</code>
        <p>{t('vault.image_delete.body')}</p>
        <OtherNotes task={task} />
      </div>
    </ModalDialog>
  )
}

function OtherNotes({ task }: { task: ImageRename | ImageDeletion }) {
  const { t } = useI18n()
  const count = task.otherNotes.length
  if (count === 0) return null
  return (
    <p className={task.mode === 'delete' ? 'm-image-warning' : undefined}>
      {t('vault.image_other_refs', { count })}
    </p>
  )
}

interface DialogButtonsProps {
  images: ImageFiles
  label: string
  danger?: boolean
  disabled?: boolean
}

function DialogButtons({ images, label, danger, disabled }: DialogButtonsProps) {
  return (
    <>
      {/* The same in every language. */}
      <button type="button" className="m-button" disabled={images.busy} onClick={images.close}>
        Cancel
      </button>
      <button
        type="button"
        className={`m-button ${danger ? 'is-danger' : 'is-primary'}`}
        disabled={disabled || images.busy}
        onClick={() => void images.confirm()}
      >
        {label}
      </button>
    </>
  )
}

/** Whether the notes that show the picture too are to be changed along. */
function OtherNotesDialog({
  images,
  task,
}: {
  images: ImageFiles
  task: ImageRename | ImageDeletion
}) {
  const { t } = useI18n()
  const isFileOnly = task.mode === 'rename' && !task.note
  const question =
    task.mode === 'delete'
      ? t('vault.image_link_confirm.delete_hint')
      : t(
          isFileOnly
            ? 'vault.image_link_confirm.rename_hint_file'
            : 'vault.image_link_confirm.rename_hint',
        )
  return (
    <ModalDialog
      title={t('vault.image_link_confirm.title')}
      busy={images.busy}
      onClose={images.leaveOthers}
      titleEnd={
        <IconButton
          className="m-dialog-close"
          label={t('common.close')}
          disabled={images.busy}
          onClick={images.leaveOthers}
        >
          <IconClose />
        </IconButton>
      }
      actions={
        <>
          <button
            type="button"
            className="m-button is-wide"
            disabled={images.busy}
            onClick={() => void images.run(false)}
          >
            {t(
              isFileOnly
                ? 'vault.image_link_confirm.file_only'
                : 'vault.image_link_confirm.only_current',
            )}
          </button>
          <button
            type="button"
            className="m-button is-wide is-primary"
            disabled={images.busy}
            onClick={() => void images.run(true)}
          >
            {t('vault.image_link_confirm.update_all')}
          </button>
        </>
      }
    >
      <div className="m-dialog-texts">
        <p>{t('vault.image_link_confirm.body', { count: task.otherNotes.length })}</p>
        <ul className="m-image-notes">
          {task.otherNotes.map((path) => (
            <li key={path}>{path}</li>
          ))}
        </ul>
        <p>{question}</p>
      </div>
    </ModalDialog>
  )
}
