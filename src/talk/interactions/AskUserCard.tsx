import { type ReactNode, useId, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type {
  AskUserAnswer,
  AskUserQuestion,
  AskUserRequest,
} from '@/foundation/records/chat-records'
import { type AskChoices, answersOf, NO_CHOICES, pressOption } from './ask-choices'
import { InteractionCard } from './InteractionCard'

interface AskUserCardProps {
  request: Pick<AskUserRequest, 'id' | 'questions'>
  onSubmit: (answers: AskUserAnswer[]) => void
  onCancel: () => void
  busy?: boolean
  /** Why the last answer was refused. */
  footerNote?: ReactNode
}

/** By request: the card goes whenever its user scrolls far away or leaves the chat to look something up. */
const begunAnswers = new Map<string, AskChoices>()

/** Questions of an agent, with options to choose from. Another request starts without choices. */
export const AskUserCard = (props: AskUserCardProps) => (
  <QuestionForm key={props.request.id} {...props} />
)

function QuestionForm({ request, onSubmit, onCancel, busy, footerNote }: AskUserCardProps) {
  const { t } = useI18n()
  const [choices, setChoices] = useState(() => begunAnswers.get(request.id) ?? NO_CHOICES)
  const change = (changed: AskChoices) => {
    begunAnswers.set(request.id, changed)
    setChoices(changed)
  }
  const answers = answersOf(request.questions, choices)
  return (
    <InteractionCard
      eyebrow={t('ask_user.title')}
      heading={t('ask_user.heading')}
      alert={footerNote}
      onSubmit={() => answers && !busy && onSubmit(answers)}
      actions={
        <>
          <button type="button" className="m-button is-quiet" disabled={busy} onClick={onCancel}>
            {t('ask_user.cancel')}
          </button>
          <button type="submit" className="m-button is-primary" disabled={busy || !answers}>
            {t('ask_user.submit')}
          </button>
        </>
      }
    >
      {request.questions.map((question) => (
        <Question key={question.id} question={question} choices={choices} onChange={change} />
      ))}
    </InteractionCard>
  )
}

interface QuestionProps {
  question: AskUserQuestion
  choices: AskChoices
  onChange: (choices: AskChoices) => void
}

function Question({ question, choices, onChange }: QuestionProps) {
  const { t } = useI18n()
  const promptId = useId()
  // A server's question may lack its options, and a chat must open all the same.
  const { id, prompt, options = [], allowMultiple, allowOther } = question
  const { others } = choices
  const [groupRole, optionRole] = allowMultiple ? ['group', 'checkbox'] : ['radiogroup', 'radio']
  return (
    <div className="m-ask-question">
      <p id={promptId} className="m-ask-prompt">
        {prompt}
      </p>
      <div {...{ role: groupRole, 'aria-labelledby': promptId }}>
        {options.map((option) => {
          const chosen = choices.selected[id]?.includes(option.id) ?? false
          return (
            <button
              key={option.id}
              type="button"
              {...{ role: optionRole, 'aria-checked': chosen }}
              className="m-ask-option"
              onClick={() => onChange(pressOption(choices, question, option.id))}
            >
              <span className="m-ask-marker" aria-hidden="true">
                {marker(allowMultiple, chosen)}
              </span>
              <span>
                {option.label}
                {option.description && (
                  <span className="m-ask-description">{option.description}</span>
                )}
              </span>
            </button>
          )
        })}
      </div>
      {allowOther && (
        <input
          className="m-input"
          aria-label={t('ask_user.other')}
          placeholder={t('ask_user.other_placeholder')}
          value={others[id] ?? ''}
          onChange={({ target }) =>
            onChange({ ...choices, others: { ...others, [id]: target.value } })
          }
        />
      )}
    </div>
  )
}

/** As text, or phones would draw the ticked box as a picture. */
const AS_TEXT = '\ufe0e'

const marker = (allowMultiple: boolean, chosen: boolean) =>
  (allowMultiple ? (chosen ? '☑' : '☐') : chosen ? '●' : '○') + AS_TEXT
