import { useState } from 'react'
import type { ChatMessage } from '@/foundation/records/chat-records'

const ROWS_AT_ONCE = 60

/** The oldest message that is drawn; all newer ones are drawn too. */
interface WindowStart {
  id: string | undefined
  /** No older one was known. Those that arrive then are drawn, for the user has asked for them. */
  wasOldest: boolean
}

function indexOfStart(messages: ChatMessage[], start: WindowStart): number {
  const index = messages.findIndex(({ id }) => id === start.id)
  if (index < 0) return Math.max(0, messages.length - ROWS_AT_ONCE)
  return start.wasOldest ? Math.max(0, index - ROWS_AT_ONCE) : index
}

interface RowWindow {
  rows: ChatMessage[]
  hasMore: boolean
  showMore: () => void
  /** Draws the message, and enough before it to scroll to. */
  reveal: (messageId: string) => void
}

/** Draws the newest messages of a long chat, and older ones as the user comes near them. */
export function useRowWindow(messages: ChatMessage[], firstId?: string): RowWindow {
  const [start, setStart] = useState<WindowStart>({ id: firstId, wasOldest: false })
  const index = indexOfStart(messages, start)
  const startAt = (wanted: number) => {
    const oldest = Math.max(0, wanted)
    setStart({ id: messages[oldest]?.id, wasOldest: oldest === 0 })
  }
  const isMoved = messages[index]?.id !== start.id || start.wasOldest !== (index === 0)
  if (messages.length > 0 && isMoved) startAt(index)

  return {
    rows: index === 0 ? messages : messages.slice(index),
    hasMore: index > 0,
    showMore: () => startAt(index - ROWS_AT_ONCE),
    reveal(messageId) {
      const wanted = messages.findIndex(({ id }) => id === messageId)
      if (wanted >= 0) startAt(Math.min(index, wanted - ROWS_AT_ONCE / 3))
    },
  }
}
