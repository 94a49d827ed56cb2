import { expect, test } from 'vitest'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { type FreeChatOrderOptions, orderFreeChatMessages } from './free-chat-order'

const at = (minute: number) => `2026-01-01T00:${String(minute).padStart(2, '0')}:00Z`

const said = (id: string, minute: number, change: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  role: 'user',
  content: id,
  createdAt: at(minute),
  ...change,
})

const reply = (id: string, begun: number, ended: number, change: Partial<ChatMessage> = {}) =>
  said(id, begun, { role: 'assistant', finishTime: at(ended), turnOutcome: 'complete', ...change })

const order = (messages: ChatMessage[], options: FreeChatOrderOptions) =>
  orderFreeChatMessages(messages, options)
    .map((message) => message.id)
    .join(' ')

const messages = [
  said('u1', 1),
  reply('a1', 2, 9, { replyToMessageIds: ['u1'] }),
  said('u2', 3),
  reply('gone', 4, 5, { turnOutcome: 'interrupted', content: '<think>Hm' }),
  said('u3', 6),
  reply('a23', 7, 8, { replyToMessageIds: ['u2', 'u3'] }),
  said('u4', 10),
]

test.each([
  ['as stored without free chat', {}, 'u1 a1 u2 u3 a23 u4'],
  ['by the end of each reply', { sessionFreeChat: true }, 'u1 u2 u3 a23 a1 u4'],
  [
    'with replies under their messages',
    { sessionFreeChat: true, pairReorder: true },
    'u1 a1 u2 u3 a23 u4',
  ],
  [
    'with the running reply last',
    { sessionFreeChat: true, streamingAssistantId: 'a23' },
    'u1 u2 u3 a1 u4 a23',
  ],
  [
    'by time only after free chat was switched on',
    { cuts: [{ at: at(3), freeChat: true, afterMessageId: 'a1' }] },
    'u1 a1 u2 u3 a23 u4',
  ],
  [
    'by time only until it was switched off, after a message that is gone',
    {
      cuts: [
        { at: at(0), freeChat: true },
        { at: at(10), freeChat: false, afterMessageId: 'deleted' },
      ],
    },
    'u1 u2 u3 a23 a1 u4',
  ],
])('messages are shown %s', (_, options, ids) => {
  expect(order(messages, options)).toBe(ids)
})

test('messages of one moment follow the server, then the user comes first', () => {
  const moment = [
    reply('a', 1, 1),
    said('u', 1),
    said('late', 1, { ordinal: 2 }),
    said('early', 1, { ordinal: 1 }),
  ]
  expect(order(moment, { sessionFreeChat: true })).toBe('early late u a')
})

test('a reply to a message that is not loaded stands at the end', () => {
  const orphan = reply('orphan', 1, 1, { replyToMessageIds: ['older'] })
  const options = { sessionFreeChat: true, pairReorder: true }
  expect(order([orphan, ...messages], options)).toBe('u1 a1 u2 u3 a23 u4 orphan')
})

test('a message that has failed stands below the running reply, one on its way above it', () => {
  const unsent = [
    said('failed', 11, { clientDelivery: 'failed' }),
    said('sending', 12, { clientDelivery: 'sending' }),
  ]
  const running = reply('running', 13, 13, { turnOutcome: undefined })
  const options = { sessionFreeChat: true, streamingAssistantId: 'running' }
  expect(order([said('u', 10), ...unsent, running], options)).toBe('u sending running failed')
})
