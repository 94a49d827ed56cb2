/*
 * An inline form that asks for the name of a new note or folder. Submitting passes the trimmed
 * name to onCreate and waits: success closes the row, while a false result keeps it open with the
 * typed name for another try.
 */
import { useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { belongsToInputMethod } from '@/foundation/layout/input-method'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose, IconFilePlus, IconFolderPlus } from '@/foundation/widgets/icons'

interface NewEntryRowProps {
  mode: 'file' | 'folder'
  /** Resolves to whether it was made. */
  onCreate: (name: string) => Promise<boolean>
  onClose: () => void
}

export function NewEntryRow({ mode, onCreate, onClose }: NewEntryRowProps) {
  const { t } = useI18n()
  const [name, setName] = useState('')
  const [busy, setBusy] = useState(false)
  const label = t(mode === 'folder' ? 'vault.new.folder_name' : 'vault.new.note_name')

  const create = async () => {
    // Blank names and a submit during a running one end here, matching the disabled state of the
    // button.
    if (!name.trim() || busy) return
    setBusy(true)
    // Only a false result frees the form again; on success busy stays set while the parent removes
    // the row.
    if (await onCreate(name.trim())) onClose()
    else setBusy(false)
  }
  return (
    <form
      className="m-new-entry"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a new page.
        event.preventDefault()
        void create()
      }}
      onKeyDown={(event) => {
        if (event.key === 'Escape' && !belongsToInputMethod(event.nativeEvent)) onClose()
      }}
    >
      {mode === 'folder' ? <IconFolderPlus /> : <IconFilePlus />}
      <input
        className="m-input"
        aria-label={label}
        placeholder={label}
        // biome-ignore lint/a11y/noAutofocus: the user has just asked for it
        autoFocus
        enterKeyHint="done"
        value={name}
        onChange={(event) => setName(event.target.value)}
      />
      <button type="submit" className="m-button is-primary" disabled={!name.trim() || busy}>
        {t('vault.new.create')}
      </button>
      <IconButton label={t('common.cancel')} onClick={onClose}>
        <IconClose />
      </IconButton>
    </form>
  )
}
