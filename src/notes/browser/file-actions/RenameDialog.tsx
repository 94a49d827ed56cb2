import { useState } from 'react'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose } from '@/foundation/widgets/icons'
import { vaultDisplayName } from '@/vault/files/vault-paths'
import type { VaultListEntry } from '../folder-entries'

interface RenameDialogProps {
  entry: VaultListEntry
  /** Resolves to whether it is done. */
  onRename: (name: string) => Promise<boolean>
  onClose: () => void
}

export function RenameDialog({ entry, onRename, onClose }: RenameDialogProps) {
  const { t } = useI18n()
  const [name, setName] = useState(() => vaultDisplayName(entry.name, entry.isDirectory))
  const [busy, setBusy] = useState(false)

  const save = async () => {
    if (!name.trim() || busy) return
    setBusy(true)
    if (await onRename(name)) onClose()
    else setBusy(false)
  }
  return (
    <ModalDialog
      title={t('vault.rename')}
      busy={busy}
      onClose={onClose}
      titleEnd={
        <IconButton className="m-dialog-close" label={t('common.close')} onClick={onClose}>
          <IconClose />
        </IconButton>
      }
      actions={
        <>
          <button type="button" className="m-button" disabled={busy} onClick={onClose}>
            {t('common.cancel')}
          </button>
          <button
            type="button"
            className="m-button is-primary"
            disabled={busy || !name.trim()}
            onClick={() => void save()}
          >
            {t('mobile.vault.save')}
          </button>
        </>
      }
    >
      <form
        onSubmit={(event) => {
          event.preventDefault()
          void save()
        }}
      >
        <input
          className="m-input"
          aria-label={t('vault.rename')}
          // biome-ignore lint/a11y/noAutofocus: the dialog is there for this field
          autoFocus
          enterKeyHint="done"
          value={name}
          onFocus={({ target }) => target.select()}
          onChange={(event) => setName(event.target.value)}
        />
      </form>
    </ModalDialog>
  )
}
