import { useStore } from '@/foundation/state/store'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose, IconWarning } from '@/foundation/widgets/icons'
import { COMPUTER_TEXTS } from '../computer-texts'
import type { ComputerChat } from '../screen/computer-chat'
import { isSendingIn } from '../sending/outbox'
import { computerErrorText } from '../session/failure-texts'
import { continuableReply, isRunning } from '../session/reply-state'

/** How the last reply ended, if not well, and how it can go on. */
export function ReplyNotices({ chat }: { chat: ComputerChat }) {
  const { store } = chat.core
  // Whoever writes a message anew reads it in the form, which may be far from here.
  const errorText = useStore(store, (state) => (state.edit ? null : state.errorText))
  const failure = useStore(store, (state) => state.failure)
  const wasStopped = useStore(store, (state) => state.wasStopped)
  const running = useStore(store, ({ view }) => view !== null && isRunning(view))
  const replyId = useStore(store, ({ view }) => view && continuableReply(view)?.id)
  const isSending = useStore(store, ({ outbox, openSessionId }) =>
    isSendingIn(outbox, openSessionId),
  )
  const goOn = replyId
    ? () =>
        void chat.sending.submitComputerTurn({ content: '', continueAssistantMessageId: replyId })
    : undefined

  return (
    <>
      {errorText && (
        <Notice onClose={() => store.set({ errorText: null })}>
          {computerErrorText(errorText)}
        </Notice>
      )}
      {!running && !isSending && failure && (
        <Notice
          title={COMPUTER_TEXTS.requestFailed}
          onClose={() => store.set({ failure: null })}
          onContinue={goOn}
        >
          {computerErrorText(failure.error)}
        </Notice>
      )}
      {!running && !isSending && !failure && goOn && (
        <button type="button" className="m-reply-notice" onClick={goOn}>
          {COMPUTER_TEXTS.continueQuestion}
          <b>{COMPUTER_TEXTS.continueReply}</b>
        </button>
      )}
      {!running && !failure && !goOn && wasStopped && (
        <p className="m-reply-stopped">{COMPUTER_TEXTS.replyStopped}</p>
      )}
    </>
  )
}

interface NoticeProps {
  title?: string
  children: string
  onClose: () => void
  /** A press anywhere on the notice does it. */
  onContinue?: () => void
}

const Notice = ({ title, children, onClose, onContinue }: NoticeProps) => (
  <div className="m-chat-error">
    <IconWarning size={18} />
    <div className="m-chat-error-texts" role="alert">
      {title && <p className="m-chat-error-title">{title}</p>}
      <p>{children}</p>
      {onContinue && (
        <button type="button" className="m-chat-error-continue" onClick={onContinue}>
          {COMPUTER_TEXTS.continueReply}
        </button>
      )}
    </div>
    <IconButton label={COMPUTER_TEXTS.close} onClick={onClose}>
      <IconClose size={18} />
    </IconButton>
  </div>
)
