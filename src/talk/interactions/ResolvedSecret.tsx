import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { ChatInteractionStatus } from '@/foundation/records/chat-records'
import { ResolvedInteraction } from './ResolvedInteraction'
import type { SecretResult } from './use-secret-answer'

type SavedSecret = SecretResult & { ok: true }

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
