import type { SecretFinding, SecretLeak, SecretOrigin } from '@/api/secrets/secret-records'
import type { SecretsFailure } from '@/api/secrets/secrets-request'
import type { useI18n } from '@/foundation/i18n/I18nProvider'
import { failureText } from '@/foundation/network/failure-text'
import { formatDateTime } from '@/foundation/time/time-format'
import { secretKindLabel } from '@/talk/paste-guard/secret-kinds'

type Texts = Pick<ReturnType<typeof useI18n>, 't' | 'locale'>

const NOTHING = '—'

export function secretFailureText({ t }: Texts, { code, error }: SecretsFailure): string {
  if (code === 'SECRET_NAME_TAKEN') return t('settings.cloud_secrets.error_name_taken')
  if (code === 'SECRET_LIMIT') return t('settings.cloud_secrets.error_limit')
  if (code === 'SECRET_VAULT_UNAVAILABLE') return t('settings.cloud_secrets.unavailable')
  return failureText(t, error)
}

/** When and from where a secret came into the vault. */
export function secretOriginText({ t, locale }: Texts, origin?: SecretOrigin): string {
  if (!origin) return t('settings.cloud_secrets.origin.unknown')
  const time = formatDateTime(origin.at, locale.resolved)
  switch (origin.via) {
    case 'import':
      return t('settings.cloud_secrets.origin.import', {
        time,
        disk: t(
          origin.importDisk === 'vm' ? 'secret_import.disk_vm' : 'secret_import.disk_workspace',
        ),
        path: origin.importPath || NOTHING,
      })
    case 'login':
      return t('settings.cloud_secrets.origin.login', { time, host: origin.loginHost || NOTHING })
    case 'chat':
      return t('settings.cloud_secrets.origin.chat', {
        time,
        title: origin.sessionTitle || t('settings.cloud_secrets.origin.untitled'),
      })
    default:
      return t('settings.cloud_secrets.origin.settings', { time })
  }
}

/** Names what leaked; accounts and key ids only when nothing worse did. */
export function secretLeakTitle({ locale }: Texts, findings: SecretFinding[]): string {
  const label = (finding: SecretFinding) =>
    secretKindLabel(finding.ruleId, locale.resolved, finding.label)
  const secrets = findings.filter((finding) => !finding.identifier)
  return secrets.length > 0
    ? secrets.map((finding) => `${label(finding)} ${finding.hint}`).join(', ')
    : findings.map(label).join(', ')
}

export function secretLeakFacts({ t, locale }: Texts, leak: SecretLeak): string {
  const source =
    leak.source === 'non_interactive'
      ? 'non_interactive'
      : leak.userConfirmed
        ? 'confirmed'
        : 'interactive'
  const facts = [
    formatDateTime(leak.createdAt, locale.resolved),
    t(`settings.cloud_secrets.leak.source.${source}`),
    t(`settings.cloud_secrets.leak.status.${leak.status}`),
    leak.securedSecretName &&
      t('settings.cloud_secrets.leak.saved_as', { name: leak.securedSecretName }),
  ]
  return facts.filter(Boolean).join(' · ')
}

export function savedSecretText({ t }: Texts, name: string, maskedMessages: number): string {
  const saved = t('settings.cloud_secrets.saved', { name })
  return maskedMessages > 0
    ? `${saved} ${t('secret_card.masked', { count: maskedMessages })}`
    : saved
}
