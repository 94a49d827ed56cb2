import { type ReactNode, useRef, useState } from 'react'
import './message-list.css'
import { positionIn } from './list-positions'
import { type ListedMessage, useRowWindow } from './row-window'
import { type ListRequests, useListScroll } from './use-list-scroll'

interface MessageListProps<Message extends ListedMessage> {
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
export function MessageList<Message extends ListedMessage>({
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
          {drawn.rows.map(drawRow)}
        </div>
        {after}
      </div>
    </div>
  )
}
