import { useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failureText } from '@/foundation/network/failure-text'
import type { TextKey } from '@/foundation/strings'

/** How the server took an answer; the value itself is never part of it. */
export type SecretResult =
  | { ok: true; name?: string; maskedMessages?: number; deletedSource?: boolean }
  | { ok: false; code?: string; error?: string }

/** Sends the answer of a card, once at a time, and keeps what came of it. */
export function useSecretAnswer(textsByCode: Partial<Record<string, TextKey>>) {
  const { t } = useI18n()
  const [sending, setSending] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [saved, setSaved] = useState<(SecretResult & { ok: true }) | null>(null)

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
