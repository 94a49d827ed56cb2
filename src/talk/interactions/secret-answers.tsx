import { type ReactNode, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failureText } from '@/foundation/network/failure-text'
import type { ChatInteractionStatus } from '@/foundation/records/chat-records'
import type { TextKey } from '@/foundation/strings'
import { ResolvedInteraction } from './InteractionCard'

interface SavedSecret {
  ok: true
  name?: string
  maskedMessages?: number
  deletedSource?: boolean
}

/** How the server took an answer; the value itself is never part of it. */
export type SecretResult = SavedSecret | { ok: false; code?: string; error?: string }

/** Sends the answer of a card, once at a time, and keeps what came of it. */
export function useSecretAnswer(textsByCode: Partial<Record<string, TextKey>>) {
  const { t } = useI18n()
  const [sending, setSending] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [saved, setSaved] = useState<SavedSecret | null>(null)

  async function send(answer: () => Promise<SecretResult>): Promise<void> {
    if (sending) return
    setSending(true)
    setError(null)
    try {
      const result = await answer()
      if (result.ok) {
        setSaved(result)
      } else {
        const known = textsByCode[result.code ?? '']
        const reason = known ? t(known) : failureText(t, result.error ?? '')
        setError(reason || t('secret_card.error_unavailable'))
      }
    } catch (failure) {
      setError(failureText(t, failure))
    } finally {
      setSending(false)
    }
  }

  return { sending, error, saved, send }
}

interface SecretCardActionsProps {
  busy: boolean
  canSubmit?: boolean
  onCancel?: () => void
  /** The label of the button that submits. */
  children: ReactNode
}

export function SecretCardActions({
  busy,
  canSubmit = true,
  onCancel,
  children,
}: SecretCardActionsProps) {
  const { t } = useI18n()
  return (
    <>
      {onCancel && (
        <button type="button" className="m-button is-quiet" disabled={busy} onClick={onCancel}>
          {t('common.cancel')}
        </button>
      )}
      <button type="submit" className="m-button is-primary" disabled={busy || !canSubmit}>
        {children}
      </button>
    </>
  )
}

interface ResolvedSecretProps {
  kind: 'secret' | 'secret-import'
  status: Exclude<ChatInteractionStatus, 'pending'>
  /** As asked for; the server may have saved it under another one. */
  name: string
  label: string
  /** Absent when it was saved before this card was drawn. */
  saved: SavedSecret | null
}

/** What came of a request for a secret. */
export const ResolvedSecret = ({ kind, status, name, label, saved }: ResolvedSecretProps) => (
  <ResolvedInteraction kind={kind} status={status}>
    <p>{status === 'answered' ? <SavedFacts kind={kind} name={name} saved={saved} /> : label}</p>
  </ResolvedInteraction>
)

/** How agents reach the secret now, and what was done about its traces. */
function SavedFacts({ kind, name, saved }: Pick<ResolvedSecretProps, 'kind' | 'name' | 'saved'>) {
  const { t } = useI18n()
  const { deletedSource, maskedMessages = 0 } = saved ?? {}
  const savedName = saved?.name || name
  const facts = [
    t(kind === 'secret' ? 'secret_card.saved_detail' : 'secret_import.saved_detail', {
      name: savedName,
    }),
    t('secret_card.env', { env: savedName }),
    deletedSource && t('secret_import.source_cleared'),
    maskedMessages > 0 && t('secret_card.masked', { count: maskedMessages }),
  ]
  return facts.filter(Boolean).join(' · ')
}
