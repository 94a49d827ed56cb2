import { useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { summarizeAskAnswers } from '@/foundation/records/ask-user-questions'
import {
  effectiveInteractionStatus,
  isAskSupersededBy,
} from '@/foundation/records/chat-interactions'
import type { AskUserAnswer, ChatInteraction } from '@/foundation/records/chat-records'
import { AskUserCard } from './AskUserCard'
import { ResolvedInteraction } from './InteractionCard'

interface AskInteractionProps {
  interaction: ChatInteraction
  latestUserReplyAt: number
  onAnswer: (answers: AskUserAnswer[]) => void
  /** Absent where the user can't answer. */
  onCancel?: () => void
  busy: boolean
  footerNote?: string
}

/** Questions that came with a message and that no turn waits for. */
export function AskInteraction({
  interaction,
  latestUserReplyAt,
  onAnswer,
  onCancel,
  busy,
  footerNote,
}: AskInteractionProps) {
  const [wantsToAnswer, setWantsToAnswer] = useState(false)
  const status = effectiveInteractionStatus(interaction)
  if (status !== 'pending') {
    return (
      <ResolvedInteraction kind="ask" status={status}>
        <Outcome interaction={interaction} />
      </ResolvedInteraction>
    )
  }
  if (!interaction.deferrable || !onCancel) return null
  if (isAskSupersededBy(interaction, latestUserReplyAt) && !wantsToAnswer) {
    return <SupersededQuestion interaction={interaction} onAnswer={() => setWantsToAnswer(true)} />
  }
  return (
    <AskUserCard
      request={interaction}
      onSubmit={onAnswer}
      onCancel={onCancel}
      busy={busy}
      footerNote={footerNote}
    />
  )
}

function Outcome({
  interaction: { status, questions, answers = [] },
}: {
  interaction: ChatInteraction
}) {
  const rows = status === 'answered' ? summarizeAskAnswers(questions, answers) : []
  if (rows.length === 0) return <p>{questions.map(({ prompt }) => prompt).join(' / ')}</p>
  return (
    <dl className="m-ask-answers">
      {rows.map(({ prompt, choice }) => (
        <div key={prompt}>
          <dt>{prompt}</dt>
          <dd>{choice}</dd>
        </div>
      ))}
    </dl>
  )
}

/** The user went on writing instead of answering, which may have been answer enough. */
function SupersededQuestion({
  interaction: { questions },
  onAnswer,
}: {
  interaction: ChatInteraction
  onAnswer: () => void
}) {
  const { t } = useI18n()
  const [first, ...others] = questions
  return (
    <div className="m-interaction-resolved">
      <p className="m-interaction-status">
        {t('ask_user.title')} · {t('ask_user.status_superseded')}
      </p>
      <p>
        {first?.prompt}
        {others.length > 0 && ` +${others.length}`}
      </p>
      <button type="button" className="m-button is-small" onClick={onAnswer}>
        {t('ask_user.answer_anyway')}
      </button>
    </div>
  )
}
