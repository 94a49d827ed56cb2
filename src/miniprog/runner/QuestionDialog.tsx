import { useEffect, useId, useRef } from 'react'
import { letKeysScroll } from '@/foundation/layout/keys-scroll'
import { useQuestionGuard } from '@/foundation/layout/taps/use-question-guard'
import { strangersLine } from '@/foundation/values/strangers-name'
import type { MiniprogDialogRequest } from '../bridge/question-queue'
import { MiniprogCapabilityList } from '../settings/CapabilityList'
import {
  type MiniprogTextKey,
  type MiniprogTranslate,
  miniprogHostLabel,
} from '../texts/use-miniprog-t'

interface QuestionDialogProps {
  question: MiniprogDialogRequest
  /** Heads the question: a program must never seem to speak for the app. */
  name: string
  onAnswer: (isYes: boolean) => void
  t: MiniprogTranslate
}

const BUTTONS: Record<MiniprogDialogRequest['kind'], [no: MiniprogTextKey, yes: MiniprogTextKey]> =
  {
    host: ['miniprog.cap.cancel', 'miniprog.cap.confirm'],
    grant: ['miniprog.grant.deny', 'miniprog.grant.allow'],
    confirm: ['miniprog.cancel', 'miniprog.confirm'],
  }

/** Covers the page until the user has answered; the rest of the app stays within reach. */
export function QuestionDialog({ question, name, onAnswer, t }: QuestionDialogProps) {
  const dialog = useRef<HTMLDivElement>(null)
  const body = useRef<HTMLDivElement>(null)
  const afterName = useRef<HTMLSpanElement>(null)
  const id = useId()
  const guard = useQuestionGuard()
  const [no, yes] = BUTTONS[question.kind]
  const text = questionText(question, name, t)
  const nameEnd = question.kind === 'confirm' ? 0 : text.indexOf(name) + name.length
  useEffect(() => {
    dialog.current?.focus({ preventScroll: true })
    const shown = body.current
    const asked = afterName.current
    // A name stands above already. Where there is too little room for both, what is asked comes first.
    if (shown && asked && asked.offsetTop + asked.offsetHeight > shown.clientHeight) {
      shown.scrollTop = asked.offsetTop
    }
    if (shown) return letKeysScroll([shown])
  }, [])

  return (
    <div className="m-question-backdrop">
      <div
        ref={dialog}
        role="alertdialog"
        aria-labelledby={`${id}-name`}
        aria-describedby={`${id}-text`}
        tabIndex={-1}
        className="m-question"
        {...guard}
      >
        <h2 id={`${id}-name`}>{name}</h2>
        <div ref={body} className="m-question-body">
          <p id={`${id}-text`}>
            {text.slice(0, nameEnd)}
            <span ref={afterName}>{text.slice(nameEnd)}</span>
          </p>
          {question.kind === 'host' && (
            <>
              <MiniprogCapabilityList items={question.report.items} t={t} />
              {question.report.degraded && (
                <p className="m-question-warning">{t('miniprog.cap.degraded')}</p>
              )}
            </>
          )}
        </div>
        <div className="m-dialog-actions">
          <button type="button" className="m-button" onClick={() => onAnswer(false)}>
            {t(no)}
          </button>
          <button type="button" className="m-button is-primary" onClick={() => onAnswer(true)}>
            {t(yes)}
          </button>
        </div>
      </div>
    </div>
  )
}

function questionText(question: MiniprogDialogRequest, name: string, t: MiniprogTranslate): string {
  if (question.kind === 'confirm') return question.text
  if (question.kind === 'grant') {
    const access = t(question.access === 'write' ? 'miniprog.grant.write' : 'miniprog.grant.read')
    return t('miniprog.grant.prompt', {
      name,
      access,
      path: strangersLine(question.path, Infinity),
    })
  }
  const { host, lastHost } = question.report
  const here = miniprogHostLabel(host, t)
  return lastHost && lastHost !== host
    ? t('miniprog.cap.title_switch', { name, last: miniprogHostLabel(lastHost, t), host: here })
    : t('miniprog.cap.title', { name, host: here })
}
