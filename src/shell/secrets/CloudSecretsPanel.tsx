import { useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Banner } from '@/foundation/widgets/Banner'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { CloudSecretForm } from './CloudSecretForm'
import { SavedSecretRow } from './SavedSecretRow'
import { SecretLeakList } from './SecretLeakList'
import { EMPTY_SECRET_DRAFT, newSecretInput, type SecretDraft } from './secret-draft'
import { type CloudSecrets, useCloudSecrets } from './use-cloud-secrets'
import './secrets.css'

/** Keys and passwords that cloud orbels use by name. Their values are typed in, never shown. */
export function CloudSecretsPanel({ onOpenUrl }: { onOpenUrl: (url: string) => void }) {
  const { t } = useI18n()
  const secrets = useCloudSecrets()
  const { data: overview, status, error, loading, reload, notice, busy, change } = secrets

  if (status === 'unknown') {
    return <Placeholder>{t('settings.cloud_secrets.loading')}</Placeholder>
  }
  if (overview === null) {
    return (
      <>
        <p className="m-secrets-lede">{t('settings.cloud_secrets.lede')}</p>
        <Placeholder>{t('settings.cloud_secrets.sign_in')}</Placeholder>
      </>
    )
  }
  const vaultAvailable = overview?.vaultAvailable ?? false
  const warns = overview?.pasteWarning.muted === false
  const importsAlone = overview?.importAutoApprove ?? false

  return (
    <>
      <p className="m-secrets-lede">{t('settings.cloud_secrets.lede')}</p>
      <div className="m-secrets-outcome">
        {error && (
          <Banner
            tone="danger"
            action={
              status === 'failed' && (
                <button
                  type="button"
                  className="m-button is-small"
                  disabled={loading}
                  onClick={() => void reload()}
                >
                  {t('settings.cloud_secrets.retry')}
                </button>
              )
            }
          >
            {error}
          </Banner>
        )}
        {notice && <Banner tone="success">{notice}</Banner>}
      </div>
      {overview && !vaultAvailable && (
        <Banner tone="danger">{t('settings.cloud_secrets.unavailable')}</Banner>
      )}

      <Section
        title={t('settings.cloud_secrets.secrets')}
        note={t('settings.cloud_secrets.cloud_only')}
      >
        {overview?.secrets.length === 0 && (
          <Row title={t('settings.cloud_secrets.empty')} disabled />
        )}
        {overview?.secrets.map((secret) => (
          <SavedSecretRow
            key={secret.id}
            secret={secret}
            vaultAvailable={vaultAvailable}
            secrets={secrets}
          />
        ))}
        {vaultAvailable && <AddSecret secrets={secrets} />}
      </Section>

      <Section>
        <Row
          title={t('settings.cloud_secrets.paste_warning')}
          detail={t('settings.cloud_secrets.paste_warning_hint')}
          checked={warns}
          disabled={busy || !overview}
          onClick={() => void change({ op: 'paste_warning', muted: warns })}
        />
        <Row
          title={t('settings.cloud_secrets.import_auto')}
          detail={t('settings.cloud_secrets.import_auto_hint')}
          checked={importsAlone}
          disabled={busy || !vaultAvailable}
          onClick={() => void change({ op: 'import_auto', autoApprove: !importsAlone })}
        />
      </Section>

      <SecretLeakList
        leaks={overview?.leaks}
        busy={busy}
        onOpenUrl={onOpenUrl}
        onStatus={(id, status) => void change({ op: 'leak', id, status })}
      />
    </>
  )
}

function AddSecret({ secrets }: { secrets: Pick<CloudSecrets, 'busy' | 'change'> }) {
  const { t } = useI18n()
  const [draft, setDraft] = useState<SecretDraft | null>(null)

  if (!draft) {
    return (
      <Row
        title={<span className="m-secret-add">{t('settings.cloud_secrets.add')}</span>}
        onClick={() => setDraft(EMPTY_SECRET_DRAFT)}
      />
    )
  }
  return (
    <CloudSecretForm
      draft={draft}
      setDraft={(next) => setDraft((before) => next(before ?? EMPTY_SECRET_DRAFT))}
      editing={false}
      busy={secrets.busy}
      onCancel={() => setDraft(null)}
      onSubmit={async () => {
        if (await secrets.change({ op: 'create', input: newSecretInput(draft) })) setDraft(null)
      }}
    />
  )
}
