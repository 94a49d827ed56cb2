import { type ReactNode, useRef, useState } from 'react'
import type { ChatMessage } from '@/foundation/records/chat-records'
import type { ChatScreenCore } from '../state/chat-screen-core'
import '@/talk/message-list/message-list.css'
import './message-list.css'
import { positionIn } from './list-positions'
import { useRowWindow } from './row-window'
import { useListScroll } from './use-list-scroll'

interface MessageListProps {
  core: ChatScreenCore
  /** Null for a new chat. Each chat has a list of its own. */
  sessionId: string | null
  messages: ChatMessage[]
  drawRow: (message: ChatMessage) => ReactNode
  /** Given while the server has older messages. */
  loadOlder?: () => void
  before?: ReactNode
  after?: ReactNode
}

/** The scrolling part of a conversation. */
export function MessageList({
  core,
  sessionId,
  messages,
  drawRow,
  loadOlder,
  before,
  after,
}: MessageListProps) {
  const list = useRef<HTMLDivElement>(null)
  const rows = useRef<HTMLDivElement>(null)
  const [left] = useState(() => positionIn(sessionId ?? ''))
  const drawn = useRowWindow(messages, left?.topId)
  useListScroll(core, { list, rows, sessionId, left, messages, drawn, loadOlder })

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
