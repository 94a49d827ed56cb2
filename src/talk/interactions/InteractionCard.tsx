import { type FormEvent, type ReactNode, useId } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { QuestionGuard } from '@/foundation/layout/taps/use-question-guard'
import type { ChatInteraction, ChatInteractionStatus } from '@/foundation/records/chat-records'
import type { TextKey } from '@/foundation/strings'
import { IconCheck } from '@/foundation/widgets/icons'
import './interactions.css'

interface InteractionCardProps {
  eyebrow: string
  heading: string
  /** What went wrong last. */
  alert?: ReactNode
  actions: ReactNode
  onSubmit: () => void
  /** Of a question that allows something. */
  guard?: QuestionGuard
  children: ReactNode
}

/** The frame of all that an agent asks of the user: a form within the conversation. */
export function InteractionCard({
  eyebrow,
  heading,
  alert,
  actions,
  onSubmit,
  guard,
  children,
}: InteractionCardProps) {
  const headingId = useId()
  const submit = (event: FormEvent) => {
    event.preventDefault()
    onSubmit()
  }
  return (
    <section role="dialog" aria-labelledby={headingId} className="m-interaction" {...guard}>
      <form className="m-interaction-form" autoComplete="off" onSubmit={submit}>
        {/* An agent waits: who can't see the card hears of it. */}
        <div role="alert">
          <p className="m-interaction-eyebrow">{eyebrow}</p>
          <h3 id={headingId} className="m-interaction-heading">
            {heading}
          </h3>
        </div>
        {children}
        {alert && (
          <p role="alert" className="m-interaction-alert">
            {alert}
          </p>
        )}
        <div className="m-interaction-actions">{actions}</div>
      </form>
    </section>
  )
}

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
