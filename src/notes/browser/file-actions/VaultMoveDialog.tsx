import { useEffect, useMemo, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { alertUser } from '@/foundation/ask'
import { storageFailureText } from '@/foundation/async/storage-failure'
import { useLoad } from '@/foundation/async/use-load'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconCheck, IconClose, IconFolder, IconHome, IconWarning } from '@/foundation/widgets/icons'
import { isWithinVaultPath, vaultDirname } from '@/vault/files/vault-paths'
import { EntryIcon } from '../EntryIcon'
import type { VaultListEntry } from '../folder-entries'

interface VaultMoveDialogProps {
  sourceItem: Pick<VaultListEntry, 'path' | 'isDirectory'>
  onClose: () => void
  onMoved: (newPath: string) => void
}

/** Moves a file or folder to another folder, and on wish what a note shows and links to. */
export function VaultMoveDialog({ sourceItem, onClose, onMoved }: VaultMoveDialogProps) {
  const { t } = useI18n()
  const client = useClient()
  const { path, isDirectory } = sourceItem
  const sourceFolder = vaultDirname(path)
  const [destination, setDestination] = useState('')
  const [ticked, setTicked] = useState<ReadonlySet<string>>(new Set())
  const [moving, setMoving] = useState(false)

  const folders = useLoad('folders', async () => {
    const entries = await client.vaultList()
    const paths = entries.filter((entry) => entry.isDirectory).map((folder) => folder.path)
    return paths.sort().filter((folder) => !isWithinVaultPath(folder, path))
  })
  const plan = useLoad(destination, () => client.vaultMovePreview(path, destination))
  const planned = plan.data
  useEffect(() => setTicked(new Set(planned?.defaultCheckedReferences)), [planned])

  const isBlocked = !planned || planned.sameLocation || planned.destinationExists
  const destinations = useMemo(() => ['', ...(folders.data ?? [])], [folders.data])

  async function move(): Promise<void> {
    if (isBlocked || moving) return
    setMoving(true)
    try {
      const input = { sourcePath: path, targetDir: destination, moveReferences: [...ticked] }
      onMoved((await client.vaultMove(input)).newPath)
    } catch (error) {
      void alertUser(storageFailureText(t, error) || 'Move failed')
      setMoving(false)
    }
  }

  function toggle(reference: string): void {
    const next = new Set(ticked)
    if (!next.delete(reference)) next.add(reference)
    setTicked(next)
  }

  const noteOrFile = path.endsWith('.md')
    ? t('vault.move_dialog.eyebrow_note')
    : t('vault.move_dialog.eyebrow_file')
  return (
    <ModalDialog
      kind="sheet"
      className="m-move-dialog"
      title={isDirectory ? t('mobile.vault.move_folder') : noteOrFile}
      onClose={onClose}
      titleEnd={
        <IconButton label={t('common.close')} onClick={onClose}>
          <IconClose />
        </IconButton>
      }
      actions={
        <>
          <button type="button" className="m-button" disabled={moving} onClick={onClose}>
            {t('common.cancel')}
          </button>
          <button
            type="button"
            className="m-button is-primary"
            disabled={isBlocked || moving}
            onClick={() => void move()}
          >
            {t(moving ? 'mobile.vault.moving' : 'vault.move_dialog.confirm')}
          </button>
        </>
      }
    >
      <p className="m-move-source">
        <EntryIcon entry={sourceItem} />
        {path}
      </p>
      <h3 className="m-section-title">{t('vault.move_dialog.destination')}</h3>
      <div className="m-move-folders">
        {destinations.map((folder) => {
          const isCurrent = folder === sourceFolder
          return (
            <button
              key={folder}
              type="button"
              className={`m-menu-item${folder === destination ? ' selected' : ''}`}
              aria-pressed={folder === destination}
              disabled={isCurrent || moving}
              onClick={() => setDestination(folder)}
            >
              {folder ? <IconFolder className="is-folder" /> : <IconHome />}
              <span>
                {folder || t('vault.root')}
                {isCurrent && t('vault.move_dialog.current_suffix')}
              </span>
            </button>
          )
        })}
      </div>
      {planned && !isBlocked && (
        <p className="m-move-hint is-ok" role="status">
          <IconCheck size={18} />
          {t('vault.move_dialog.will_move', { path: planned.newPath })}
        </p>
      )}
      {planned?.destinationExists && <MoveError>{t('vault.move_dialog.exists')}</MoveError>}
      {plan.status === 'failed' && <MoveError>{plan.error || 'Failed to prepare move'}</MoveError>}
      {planned && planned.eligibleReferences.length > 0 && (
        <fieldset className="m-move-references" disabled={moving}>
          <legend>
            {t('vault.move_dialog.refs_inside', { count: planned.eligibleReferences.length })}
          </legend>
          {planned.eligibleReferences.map((reference) => (
            <label key={reference}>
              <input
                type="checkbox"
                checked={ticked.has(reference)}
                onChange={() => toggle(reference)}
              />
              {reference}
            </label>
          ))}
          <p className="m-move-references-hint">{t('vault.move_dialog.refs_hint')}</p>
        </fieldset>
      )}
    </ModalDialog>
  )
}

const MoveError = ({ children }: { children: string }) => (
  <p className="m-move-hint error" role="alert">
    <IconWarning size={18} />
    {children}
  </p>
)
