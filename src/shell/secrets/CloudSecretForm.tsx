import type { FormEvent } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { TextField } from '@/foundation/widgets/TextField'
import type { SecretDraft } from './secret-draft'

interface CloudSecretFormProps {
  draft: SecretDraft
  setDraft: (change: (draft: SecretDraft) => SecretDraft) => void
  /** Changes a saved secret, whose value may stay as it is. */
  editing: boolean
  busy: boolean
  onSubmit: () => void
  onCancel: () => void
}

export function CloudSecretForm(props: CloudSecretFormProps) {
  const { draft, setDraft, editing, busy, onSubmit, onCancel } = props
  const { t } = useI18n()
  const incomplete = !draft.name.trim() || (!editing && !draft.value.trim())

  const field = (name: keyof SecretDraft) => ({
    value: draft[name],
    onChange: ({ currentTarget: { value } }: FormEvent<HTMLInputElement>) =>
      setDraft((before) => ({ ...before, [name]: value })),
  })

  return (
    <form
      className="m-secret-form"
      autoComplete="off"
      onSubmit={(event) => {
        event.preventDefault()
        if (!busy && !incomplete) onSubmit()
      }}
    >
      <TextField
        label={t('settings.cloud_secrets.name')}
        hint={t('settings.cloud_secrets.name_hint')}
        autoFocus
        autoCapitalize="characters"
        autoCorrect="off"
        spellCheck={false}
        // Only shown so: another text in the field would double a word that is being composed.
        style={{ textTransform: 'uppercase' }}
        {...field('name')}
      />
      <TextField label={t('settings.cloud_secrets.label')} {...field('label')} />
      <TextField
        label={t('settings.cloud_secrets.description')}
        hint={t('settings.cloud_secrets.description_hint')}
        {...field('description')}
      />
      <TextField
        label={t(editing ? 'settings.cloud_secrets.new_value' : 'secret_card.value')}
        hint={
          <>
            {editing && t('settings.cloud_secrets.new_value_hint')}
            {editing && <br />}
            {`🔒 ${t('secret_card.footnote')}`}
          </>
        }
        type="password"
        autoComplete="new-password"
        {...field('value')}
      />
      <div className="m-secret-actions">
        <button type="button" className="m-button is-quiet" onClick={onCancel}>
          {t('common.cancel')}
        </button>
        <button type="submit" className="m-button is-primary" disabled={busy || incomplete}>
          {t(busy ? 'secret_card.saving' : 'settings.cloud_secrets.save')}
        </button>
      </div>
    </form>
  )
}
