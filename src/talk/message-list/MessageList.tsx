import { type ReactNode, useRef, useState } from 'react'
import { ErrorBoundary } from 'react-error-boundary'
import './message-list.css'
import { positionIn } from './list-positions'
import { useRowWindow } from './row-window'
import { UndrawnMessage, type WrittenMessage } from './UndrawnMessage'
import { type ListRequests, useListScroll } from './use-list-scroll'

interface MessageListProps<Message extends WrittenMessage> {
  requests: ListRequests
  /** Null for a new chat. Each chat has a list of its own. */
  sessionId: string | null
  messages: Message[]
  drawRow: (message: Message) => ReactNode
  /** Given while the server has older messages. */
  loadOlder?: () => void
  before?: ReactNode
  after?: ReactNode
}

/** The scrolling part of a conversation. */
export function MessageList<Message extends WrittenMessage>({
  requests,
  sessionId,
  messages,
  drawRow,
  loadOlder,
  before,
  after,
}: MessageListProps<Message>) {
  const list = useRef<HTMLDivElement>(null)
  const rows = useRef<HTMLDivElement>(null)
  const [left] = useState(() => positionIn(sessionId ?? ''))
  const drawn = useRowWindow(messages, left?.topId)
  useListScroll(requests, { list, rows, sessionId, left, messages, drawn, loadOlder })

  return (
    <div ref={list} className="m-message-list">
      <div className="m-message-column">
        {!drawn.hasOlder && before}
        <div ref={rows} className="m-message-rows">
          {drawn.rows.map((message) => (
            <ErrorBoundary
              key={message.id}
              fallback={<UndrawnMessage message={message} />}
              // One that is being written may be well again with its next words.
              resetKeys={[message]}
            >
              <Row message={message} draw={drawRow} />
            </ErrorBoundary>
          ))}
        </div>
        {after}
      </div>
    </div>
  )
}

interface RowProps<Message> {
  message: Message
  draw: (message: Message) => ReactNode
}

/** A component of its own, for a fault in `draw` must not be one of the list. */
const Row = <Message,>({ message, draw }: RowProps<Message>) => draw(message)
