import { type ReactNode, useState } from 'react'
import { SECRET_ERROR_CODES } from '@/api/secrets/secret-answers'
import type { SecretImportTrust } from '@/api/secrets/secret-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useQuestionGuard } from '@/foundation/layout/taps/use-question-guard'
import { effectiveInteractionStatus } from '@/foundation/records/chat-interactions'
import type { ChatInteraction } from '@/foundation/records/chat-records'
import { InteractionCard } from './InteractionCard'
import {
  ResolvedSecret,
  SecretCardActions,
  type SecretResult,
  useSecretAnswer,
} from './secret-answers'

const REFUSALS = {
  [SECRET_ERROR_CODES.IMPORT_RESOLVED]: 'secret_card.error_resolved',
  [SECRET_ERROR_CODES.IMPORT_EXPIRED]: 'secret_card.error_expired',
  [SECRET_ERROR_CODES.IMPORT_CHANGED]: 'secret_import.error_changed',
  [SECRET_ERROR_CODES.VAULT_UNAVAILABLE]: 'secret_card.error_unavailable',
} as const

const TRUSTS = ['once', 'session', 'always'] as const

interface SecretImportCardProps {
  interaction: ChatInteraction
  onConfirm?: (trust: SecretImportTrust) => Promise<SecretResult>
  onCancel?: () => void
  busy?: boolean
  footerNote?: ReactNode
}

/** Lets the server move a secret from a file that the agent prepared into the secure storage. */
export function SecretImportCard({
  interaction,
  onConfirm,
  onCancel,
  busy = false,
  footerNote,
}: SecretImportCardProps) {
  const { t } = useI18n()
  const [trust, setTrust] = useState<SecretImportTrust>('once')
  const { sending, error, saved, send } = useSecretAnswer(REFUSALS)
  const guard = useQuestionGuard()

  const { secretImport } = interaction
  if (!secretImport) return null
  const { name, disk, path, bytes, description, replaces, deleteAfter } = secretImport
  const label = secretImport.label || name
  const status = saved ? 'answered' : effectiveInteractionStatus(interaction)
  if (status !== 'pending') {
    return (
      <ResolvedSecret
        kind="secret-import"
        status={status}
        name={name}
        label={label}
        saved={saved}
      />
    )
  }
  if (!interaction.deferrable || !onConfirm) return null

  const isBusy = busy || sending
  return (
    <InteractionCard
      eyebrow={t('secret_import.title')}
      heading={t('secret_import.heading', { name: label })}
      alert={error ?? footerNote}
      guard={guard}
      onSubmit={() => {
        if (!isBusy) void send(() => onConfirm(trust))
      }}
      actions={
        <SecretCardActions busy={isBusy} onCancel={onCancel}>
          {t(sending ? 'secret_import.importing' : 'secret_import.confirm')}
        </SecretCardActions>
      }
    >
      {description && <p>{description}</p>}
      {replaces && <p className="m-interaction-warning">{t('secret_card.replaces', { name })}</p>}
      <div className="m-interaction-source">
        <p>{t('secret_import.from', { disk: t(`secret_import.disk_${disk}`), path, bytes })}</p>
        <p>{t(deleteAfter ? 'secret_import.will_clear' : 'secret_import.keep_source')}</p>
      </div>
      <fieldset className="m-trust" disabled={isBusy}>
        <legend className="m-field-label">{t('secret_import.trust_legend')}</legend>
        {TRUSTS.map((value) => (
          <label key={value} className="m-trust-option">
            <input
              type="radio"
              name={interaction.id}
              checked={trust === value}
              onChange={() => setTrust(value)}
            />
            {t(`secret_import.trust_${value}`)}
          </label>
        ))}
      </fieldset>
      <p className="m-interaction-footnote">🔒 {t('secret_import.footnote')}</p>
    </InteractionCard>
  )
}
