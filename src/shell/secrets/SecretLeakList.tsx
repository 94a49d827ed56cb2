import type { SecretLeak, SecretLeakStatus } from '@/api/secrets/secret-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { secretLeakFacts, secretLeakTitle } from './cloud-secret-texts'

interface SecretLeakListProps {
  /** Absent until they are known. */
  leaks?: SecretLeak[]
  busy: boolean
  onOpenUrl: (url: string) => void
  onStatus: (id: string, status: SecretLeakStatus) => void
}

/** Secrets that stood in messages, until the user has replaced them at their provider. */
export function SecretLeakList({ leaks, busy, onOpenUrl, onStatus }: SecretLeakListProps) {
  const i18n = useI18n()
  const { t } = i18n

  const statusButton = (
    { id }: SecretLeak,
    status: SecretLeakStatus,
    action: 'reopen' | 'mark_rotated' | 'dismiss',
  ) => (
    <button
      type="button"
      className="m-button is-quiet is-small"
      disabled={busy}
      onClick={() => onStatus(id, status)}
    >
      {t(`settings.cloud_secrets.leak.${action}`)}
    </button>
  )

  return (
    <Section
      title={t('settings.cloud_secrets.leaks')}
      note={t('settings.cloud_secrets.leaks_lede')}
    >
      {leaks?.length === 0 && <Row title={t('settings.cloud_secrets.leaks_empty')} disabled />}
      {leaks?.map((leak) => {
        const closed = leak.status === 'rotated' || leak.status === 'dismissed'
        const title = secretLeakTitle(i18n, leak.findings)
        const rotationUrl = leak.rotationUrls?.[0]
        return (
          <div key={leak.id} className={`m-row is-stacked m-secret ${closed ? 'is-closed' : ''}`}>
            <p>{title}</p>
            <small>{secretLeakFacts(i18n, leak)}</small>
            <fieldset aria-label={title} className="m-secret-actions">
              {leak.status === 'open' && rotationUrl && (
                <button
                  type="button"
                  className="m-button is-small"
                  onClick={() => onOpenUrl(rotationUrl)}
                >
                  {t('settings.cloud_secrets.leak.rotate_link')}
                </button>
              )}
              {closed ? (
                statusButton(leak, 'open', 'reopen')
              ) : (
                <>
                  {statusButton(leak, 'rotated', 'mark_rotated')}
                  {statusButton(leak, 'dismissed', 'dismiss')}
                </>
              )}
            </fieldset>
          </div>
        )
      })}
    </Section>
  )
}
