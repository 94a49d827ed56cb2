import { type ReactNode, useId, useState } from 'react'
import { SECRET_ERROR_CODES } from '@/api/secrets/secret-answers'
import { useI18n } from '@/foundation/i18n/I18nProvider'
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
  [SECRET_ERROR_CODES.REQUEST_RESOLVED]: 'secret_card.error_resolved',
  [SECRET_ERROR_CODES.REQUEST_EXPIRED]: 'secret_card.error_expired',
} as const

/** Managers of passwords neither fill the field nor offer to keep what it holds. */
const NOT_FOR_PASSWORD_MANAGERS = {
  autoComplete: 'new-password',
  'data-1p-ignore': true,
  'data-bwignore': true,
  'data-lpignore': 'true',
}

interface SecretInputCardProps {
  interaction: ChatInteraction
  /** Gets the value as typed; it leaves the card in no other way. */
  onSave?: (value: string) => Promise<SecretResult>
  onCancel?: () => void
  busy?: boolean
  footerNote?: ReactNode
}

/** Lets the user type a key or password that the agent needs but must not see. */
export function SecretInputCard({
  interaction,
  onSave,
  onCancel,
  busy = false,
  footerNote,
}: SecretInputCardProps) {
  const { t } = useI18n()
  const fieldId = useId()
  const [value, setValue] = useState('')
  const [shown, setShown] = useState(false)
  const { sending, error, saved, send } = useSecretAnswer(REFUSALS)

  const { secret } = interaction
  if (!secret) return null
  const label = secret.label || secret.name
  const status = saved ? 'answered' : effectiveInteractionStatus(interaction)
  if (status !== 'pending') {
    const { name } = secret
    return <ResolvedSecret kind="secret" status={status} name={name} label={label} saved={saved} />
  }
  if (!interaction.deferrable || !onSave) return null

  const isBusy = busy || sending
  const isBlank = value.trim() === ''
  return (
    <InteractionCard
      eyebrow={t('secret_card.title')}
      heading={t('secret_card.heading', { name: label })}
      alert={error ?? footerNote}
      onSubmit={() => {
        if (isBusy || isBlank) return
        void send(async () => {
          const result = await onSave(value)
          if (result.ok) setValue('')
          return result
        })
      }}
      actions={
        <SecretCardActions busy={isBusy} canSubmit={!isBlank} onCancel={onCancel}>
          {t(sending ? 'secret_card.saving' : 'secret_card.save')}
        </SecretCardActions>
      }
    >
      {secret.description && <p>{secret.description}</p>}
      {secret.replaces && (
        <p className="m-interaction-warning">{t('secret_card.replaces', { name: secret.name })}</p>
      )}
      <div className="m-field">
        <label className="m-field-label" htmlFor={fieldId}>
          {t('secret_card.value')}
        </label>
        <div className="m-field-line">
          <input
            id={fieldId}
            className="m-input"
            type={shown ? 'text' : 'password'}
            value={value}
            disabled={isBusy}
            placeholder={t('secret_card.value_placeholder')}
            autoCapitalize="off"
            autoCorrect="off"
            spellCheck={false}
            {...NOT_FOR_PASSWORD_MANAGERS}
            onChange={({ target }) => setValue(target.value)}
          />
          <button type="button" className="m-button" onClick={() => setShown(!shown)}>
            {t(shown ? 'secret_card.hide' : 'secret_card.show')}
          </button>
        </div>
      </div>
      <p className="m-interaction-footnote">🔒 {t('secret_card.footnote')}</p>
    </InteractionCard>
  )
}
