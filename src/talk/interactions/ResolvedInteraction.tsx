import type { ReactNode } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { ChatInteraction, ChatInteractionStatus } from '@/foundation/records/chat-records'
import type { TextKey } from '@/foundation/strings'
import { IconCheck } from '@/foundation/widgets/icons'
import './interactions.css'

type ResolvedStatus = Exclude<ChatInteractionStatus, 'pending'>

const DISMISSED = {
  cancelled: 'secret_card.status_cancelled',
  expired: 'secret_card.status_expired',
} as const

const STATUS_KEYS: Record<ChatInteraction['kind'], Record<ResolvedStatus, TextKey>> = {
  ask: {
    answered: 'ask_user.status_answered',
    cancelled: 'ask_user.status_cancelled',
    expired: 'ask_user.status_expired',
  },
  secret: { answered: 'secret_card.saved', ...DISMISSED },
  'secret-import': { answered: 'secret_import.saved', ...DISMISSED },
}

interface ResolvedInteractionProps {
  kind: ChatInteraction['kind']
  status: ResolvedStatus
  children: ReactNode
}

/** What came of a request that needs nothing more of the user. */
export function ResolvedInteraction({ kind, status, children }: ResolvedInteractionProps) {
  const { t } = useI18n()
  return (
    <div className={`m-interaction-resolved is-${status}`}>
      <p className="m-interaction-status">
        {status === 'answered' && <IconCheck size={14} />}
        {t(STATUS_KEYS[kind][status])}
      </p>
      {children}
    </div>
  )
}
