import { useState } from 'react'
import type { CloudSecret } from '@/api/secrets/secret-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { formatDateTime } from '@/foundation/time/time-format'
import { CloudSecretForm } from './CloudSecretForm'
import { secretOriginText } from './cloud-secret-texts'
import { changedSecretInput, type SecretDraft, secretDraftFrom } from './secret-draft'
import type { CloudSecrets } from './use-cloud-secrets'

interface SavedSecretRowProps {
  secret: CloudSecret
  vaultAvailable: boolean
  secrets: Pick<CloudSecrets, 'busy' | 'change'>
}

export function SavedSecretRow({ secret, vaultAvailable, secrets }: SavedSecretRowProps) {
  const { id, name, label, description, origin, lastUsedAt } = secret
  const i18n = useI18n()
  const { t, locale } = i18n
  // Each row has its own: what is typed into one form must outlast a tap in another row.
  const [task, setTask] = useState<'edit' | 'delete' | null>(null)
  const close = () => setTask(null)

  if (task === 'edit') {
    return <EditSecret secret={secret} secrets={secrets} onClose={close} />
  }
  const lastUse = lastUsedAt
    ? t('settings.cloud_secrets.last_used', { time: formatDateTime(lastUsedAt, locale.resolved) })
    : t('settings.cloud_secrets.never_used')

  return (
    <div className="m-row is-stacked m-secret">
      <p>
        <code>{name}</code>
        {label && ` · ${label}`}
      </p>
      {description && <p>{description}</p>}
      <small>{`${secretOriginText(i18n, origin)} · ${lastUse}`}</small>
      {task === 'delete' && (
        <p role="alert" className="m-secret-warning">
          {t('settings.cloud_secrets.delete_confirm', { name })}
        </p>
      )}
      <fieldset aria-label={name} className="m-secret-actions">
        {task === 'delete' ? (
          <>
            <button
              type="button"
              className="m-button is-quiet is-small"
              disabled={secrets.busy}
              onClick={close}
            >
              {t('common.cancel')}
            </button>
            <button
              // Not the button that was pressed with another name: two quick taps would delete.
              key="confirm"
              type="button"
              // biome-ignore lint/a11y/noAutofocus: it takes the place of the button that was pressed
              autoFocus
              className="m-button is-danger is-small"
              disabled={secrets.busy}
              onClick={async () => {
                if (await secrets.change({ op: 'delete', id })) close()
              }}
            >
              {t('settings.cloud_secrets.delete')}
            </button>
          </>
        ) : (
          <>
            <button
              type="button"
              className="m-button is-quiet is-small"
              disabled={secrets.busy || !vaultAvailable}
              onClick={() => setTask('edit')}
            >
              {t('settings.cloud_secrets.edit')}
            </button>
            <button
              type="button"
              className="m-button is-quiet is-danger is-small"
              disabled={secrets.busy}
              onClick={() => setTask('delete')}
            >
              {t('settings.cloud_secrets.delete')}
            </button>
          </>
        )}
      </fieldset>
    </div>
  )
}

interface EditSecretProps {
  secret: CloudSecret
  secrets: Pick<CloudSecrets, 'busy' | 'change'>
  onClose: () => void
}

function EditSecret({ secret, secrets, onClose }: EditSecretProps) {
  const [draft, setDraft] = useState<SecretDraft>(() => secretDraftFrom(secret))
  return (
    <CloudSecretForm
      draft={draft}
      setDraft={setDraft}
      editing
      busy={secrets.busy}
      onCancel={onClose}
      onSubmit={async () => {
        const input = changedSecretInput(secret, draft)
        if (await secrets.change({ op: 'update', id: secret.id, input })) onClose()
      }}
    />
  )
}
