import { useEffect, useRef } from 'react'
import { useStore } from '@/foundation/state/store'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { Spinner } from '@/foundation/widgets/Spinner'
import type { AppMessage } from '../bridge/bridge-messages'
import { ProgramMark } from '../list/ProgramMark'
import type { MiniprogHostKind } from '../service/records'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'
import type { OpenProgram } from './open-program'
import { isHostAllowed, isOnScreen, type PageLoad } from './program-session'
import { QuestionDialog } from './QuestionDialog'
import { useUndisturbedTyping } from './undisturbed-typing'
import { useReturnToApp } from './use-open-program'

interface PageStageProps {
  program: OpenProgram
  host: MiniprogHostKind
  name: string
  /** Another tab has its place; the page goes on beneath it. */
  isHidden: boolean
  t: MiniprogTranslate
}

/** The page in its frame, or what stands there until it has come. */
export function PageStage({ program, host, name, isHidden, t }: PageStageProps) {
  const state = useStore(program.session.store, (session) => session)
  const { shown: question, count } = useStore(program.questions.store, (asked) => asked)
  const { load, bundle } = state
  const tab = useStore(program.screen, (screen) => screen.tab)

  if (!isHostAllowed(state, host)) {
    return (
      <div className="m-stage" hidden={isHidden}>
        <Placeholder>{t('miniprog.host_unsupported')}</Placeholder>
      </div>
    )
  }
  return (
    <div className={`m-stage ${isHidden ? 'is-hidden' : ''}`}>
      {load?.isSlow && (
        <div className="m-runner-banner" role="status">
          <span>{t('miniprog.loading_slow')}</span>
          <button
            type="button"
            className="m-button is-quiet is-small"
            onClick={() => program.reload()}
          >
            {t('miniprog.retry')}
          </button>
        </div>
      )}
      {load && (
        <PageFrame
          key={load.token}
          load={load}
          program={program}
          title={name}
          isShutOff={isHidden || question !== null}
          hasFieldsAtHand={isHidden && tab === 'settings'}
        />
      )}
      {!isOnScreen(load) && (
        <div className="m-stage-loading" role="status">
          <ProgramMark name={name} pkg={bundle?.manifest.pkg ?? name} size={64} />
          <span>{name}</span>
          <Spinner />
        </div>
      )}
      {question && (
        <QuestionDialog
          key={count}
          question={question}
          name={name}
          onAnswer={(isYes) => program.questions.answer(question, isYes)}
          t={t}
        />
      )}
    </div>
  )
}

interface PageFrameProps {
  load: PageLoad
  program: OpenProgram
  title: string
  isShutOff: boolean
  /** The user may be about to type a secret. */
  hasFieldsAtHand: boolean
}

function PageFrame({ load, program, title, isShutOff, hasFieldsAtHand }: PageFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  const { token } = load

  const post = (message: AppMessage) =>
    // A sandboxed page has no origin to name.
    frame.current?.contentWindow?.postMessage({ __orbel: token, ...message }, '*')

  useEffect(() => {
    const receive = (event: MessageEvent) => {
      const page = frame.current?.contentWindow
      if (!page || event.source !== page) return
      program.receive(event.data, (message) =>
        page.postMessage({ __orbel: token, ...message }, '*'),
      )
    }
    window.addEventListener('message', receive)
    return () => window.removeEventListener('message', receive)
  }, [program, token])

  useUndisturbedTyping(frame, hasFieldsAtHand)
  useReturnToApp(() => {
    post({ type: 'lifecycle', event: 'show' })
    program.refreshIfStale()
  })

  return (
    <iframe
      ref={frame}
      title={title}
      sandbox="allow-scripts"
      srcDoc={load.source}
      inert={isShutOff}
    />
  )
}
