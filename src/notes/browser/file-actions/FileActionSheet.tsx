import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import {
  IconArrowUp,
  IconCheck,
  IconCopy,
  IconFolderMove,
  IconPencil,
  IconTrash,
} from '@/foundation/widgets/icons'
import { Row } from '@/foundation/widgets/Row'
import { isSyncConflictPath } from '@/vault/cycle/rules/path-rules'
import { EntryIcon } from '../EntryIcon'
import type { VaultListEntry } from '../folder-entries'
import { SheetTitle } from './SheetTitle'

export type FileAction = 'duplicate' | 'reupload' | 'promote' | 'move' | 'rename' | 'delete'

interface FileActionSheetProps {
  entry: VaultListEntry
  onChoose: (action: FileAction) => void
  onClose: () => void
}

/** What can be done with a file or folder. */
export function FileActionSheet({ entry, onChoose, onClose }: FileActionSheetProps) {
  const { t } = useI18n()
  const { path, name, isDirectory, remoteMissing } = entry
  const isFile = !isDirectory
  return (
    <ModalDialog
      kind="sheet"
      title={<SheetTitle icon={<EntryIcon entry={entry} />} name={name} path={path} />}
      onClose={onClose}
    >
      <div className="m-sheet-actions">
        {isFile && (
          <Row
            icon={<IconCopy />}
            title={t('vault.duplicate')}
            onClick={() => onChoose('duplicate')}
          />
        )}
        {isFile && remoteMissing && (
          <Row
            icon={<IconArrowUp />}
            title={t('vault.reupload_local')}
            onClick={() => onChoose('reupload')}
          />
        )}
        {isFile && isSyncConflictPath(path) && (
          <Row
            icon={<IconCheck />}
            title={t('vault.sync_conflict.use_as_canonical')}
            onClick={() => onChoose('promote')}
          />
        )}
        <Row icon={<IconFolderMove />} title={t('vault.move')} onClick={() => onChoose('move')} />
        <Row icon={<IconPencil />} title={t('vault.rename')} onClick={() => onChoose('rename')} />
        <Row
          danger
          icon={<IconTrash />}
          title={t('vault.delete')}
          onClick={() => onChoose('delete')}
        />
      </div>
    </ModalDialog>
  )
}
