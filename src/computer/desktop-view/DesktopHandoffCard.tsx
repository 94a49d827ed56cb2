import { useId, useState } from 'react'
import { useAction } from '@/foundation/async/use-action'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import {
  HANDOFF_COMPLETED,
  HANDOFF_DECLINED,
  HANDOFF_QUESTION_ID,
} from '@/foundation/records/ask-user-questions'
import type {
  AskUserAnswer,
  AskUserRequest,
  DesktopHandoff,
} from '@/foundation/records/chat-records'
import { useNow } from '@/foundation/time/use-now'
import { IconMonitor } from '@/foundation/widgets/icons'
import { InteractionCard } from '@/talk/interactions/InteractionCard'
import { formatCountdown } from './format-countdown'
import './desktop-view.css'

const URGENT_MS = 60_000

interface DesktopHandoffCardProps {
  request: Pick<AskUserRequest, 'id'>
  handoff: DesktopHandoff
  onSubmit: (answers: AskUserAnswer[]) => Promise<unknown>
  onOpenDesktop: (screenId: string) => void
}

/** An orbel waits for the user to do something on its computer. Another request starts anew. */
export const DesktopHandoffCard = (props: DesktopHandoffCardProps) => (
  <HandoffForm key={props.request.id} {...props} />
)

function HandoffForm({ handoff, onSubmit, onOpenDesktop }: DesktopHandoffCardProps) {
  const { t } = useI18n()
  const { reason, instructions, screenId, expiresAt } = handoff
  const [note, setNote] = useState('')
  const noteId = useId()
  const { busy, run } = useAction(onSubmit)
  const answer = (optionId: string) =>
    run([
      {
        questionId: HANDOFF_QUESTION_ID,
        selectedOptionIds: [optionId],
        otherText: note.trim() || undefined,
      },
    ])
  return (
    <InteractionCard
      eyebrow={t('handoff.eyebrow')}
      heading={reason}
      onSubmit={() => void answer(HANDOFF_COMPLETED)}
      actions={
        <>
          <button
            type="button"
            className="m-button is-quiet"
            disabled={busy}
            onClick={() => void answer(HANDOFF_DECLINED)}
          >
            {t('handoff.decline')}
          </button>
          <button type="submit" className="m-button" disabled={busy}>
            {t('handoff.complete')}
          </button>
        </>
      }
    >
      <TimeLeft until={Date.parse(expiresAt)} />
      {instructions && <p>{instructions}</p>}
      <button
        type="button"
        className="m-button is-primary is-wide"
        onClick={() => onOpenDesktop(screenId)}
      >
        <IconMonitor size={18} />
        {t('handoff.open_desktop')}
      </button>
      <div className="m-field">
        <label className="m-field-label" htmlFor={noteId}>
          {t('handoff.note')}
        </label>
        <input
          id={noteId}
          className="m-input"
          placeholder={t('handoff.note_placeholder')}
          value={note}
          disabled={busy}
          onChange={({ target }) => setNote(target.value)}
        />
      </div>
    </InteractionCard>
  )
}

/** Only tells: the orbel takes an answer after its deadline as well. */
function TimeLeft({ until }: { until: number }) {
  const { t } = useI18n()
  const left = until - useNow(1000)
  if (Number.isNaN(left)) return null
  return (
    <span className={`m-handoff-time ${left <= URGENT_MS ? 'is-urgent' : ''}`} role="timer">
      {left > 0 ? t('handoff.remaining', { time: formatCountdown(left) }) : t('handoff.expired')}
    </span>
  )
}
