import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { SecretResult } from './use-secret-answer'

interface SavedSecretProps {
  textKey: 'secret_card.saved_detail' | 'secret_import.saved_detail'
  /** As asked for; the server may have saved it under another one. */
  name: string
  /** Absent when it was saved before this card was drawn. */
  result: (SecretResult & { ok: true }) | null
}

/** How agents reach the secret now, and what was done about its traces. */
export function SavedSecret({ textKey, name: askedName, result }: SavedSecretProps) {
  const { t } = useI18n()
  const { name = '', deletedSource, maskedMessages = 0 } = result ?? {}
  const savedName = name || askedName
  const facts = [
    t(textKey, { name: savedName }),
    t('secret_card.env', { env: savedName }),
    deletedSource && t('secret_import.source_cleared'),
    maskedMessages > 0 && t('secret_card.masked', { count: maskedMessages }),
  ]
  return <p>{facts.filter(Boolean).join(' · ')}</p>
}
