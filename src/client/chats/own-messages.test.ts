/*
 * Checks that questions and answers added one after another stay in that order when they are
 * sorted for a free chat, though the clock goes back in between.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { orderFreeChatMessages } from '@/engine/free-chat/free-chat-order'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { addMessage, endReply } from './own-messages'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a free chat keeps its order when the clock is set back', () => {
  const session = { messages: [] as ChatMessage[] } as ChatSession
  // From day 5 the clock falls back to day 3. There timeInChat takes the latest time in the chat
  // plus one millisecond, so the new question still stands after the old answer.
  for (const day of [5, 3, 4]) {
    vi.setSystemTime(Date.UTC(2026, 0, day))
    addMessage(session, { role: 'user', content: `question of day ${day}` })
    const reply = addMessage(session, { role: 'assistant', content: `answer of day ${day}` })
    endReply(session, reply, 'stopped')
  }
  const texts = session.messages.map(({ content }) => content)
  const shown = orderFreeChatMessages(session.messages, { sessionFreeChat: true })
  expect(shown.map(({ content }) => content)).toEqual(texts)
})
