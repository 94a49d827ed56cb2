import { expect, test } from 'vitest'
import type { ChatMessage } from '@/foundation/records/chat-records'
import type { MediaStore } from '../core/state/media-store'
import { modelHistory } from './model-history'

const said = (id: string, role: ChatMessage['role'], extra: Partial<ChatMessage> = {}) => ({
  ...{ id, role, content: id, createdAt: '2026-01-01T00:00:00Z' },
  ...extra,
})

test('of several messages written during a reply, the model answers the one whose turn it is', () => {
  const messages = [
    said('first', 'user'),
    said('reply to first', 'assistant'),
    said('second', 'user'),
    said('third', 'user'),
    said('reply to second', 'assistant', { replyToMessageIds: ['second'] }),
  ]
  const read = (chat: { messages: ChatMessage[]; unanswered: string[] }, reply: ChatMessage) =>
    modelHistory({ accountId: 'a', ...chat }, reply, {} as MediaStore).map(
      ({ content }) => String(content).split('\n')[0],
    )

  const [, , , , second] = messages as [
    ChatMessage,
    ChatMessage,
    ChatMessage,
    ChatMessage,
    ChatMessage,
  ]
  expect(read({ messages, unanswered: ['third'] }, second).at(-1)).toBe('second')
  const third = said('reply to third', 'assistant', { replyToMessageIds: ['third'] })
  expect(read({ messages: [...messages, third], unanswered: [] }, third).slice(-3)).toEqual([
    'second',
    'reply to second',
    'third',
  ])
})

test('what was written since a question tells what it quotes', () => {
  const messages = [
    ...[said('The recipe', 'assistant'), said('Delete my drafts', 'user')],
    said('Keep this one', 'user', { quoteMessageId: 'The recipe' }),
    said('reply', 'assistant', { replyToMessageIds: ['Delete my drafts'] }),
  ]
  const chat = { accountId: 'a', messages, unanswered: ['Keep this one'] }
  const question = modelHistory(chat, messages[3]!, {} as MediaStore).at(-1)
  expect(question?.content).toContain('> The recipe\n\nKeep this one')
})
