import { expect, test } from 'vitest'
import {
  effectiveInteractionStatus,
  hasOpenQuestion,
  isAskSupersededBy,
  latestUserMessageTime,
  normalizeChatInteractions,
  toDeferredAskInteraction,
  upsertInteraction,
} from './chat-interactions'
import type { ChatInteraction, ChatMessage } from './chat-records'

const askedAt = '2026-01-01T00:00:00.000Z'
const ask: ChatInteraction = {
  id: 'i1',
  kind: 'ask',
  status: 'pending',
  deferrable: true,
  turnId: 't1',
  createdAt: askedAt,
  questions: [],
}
const secretImport = { name: 'KEY', disk: 'vm', path: '/a', bytes: 3, digest: 'd', replaces: false }

test("a server's requests are checked one by one", () => {
  const interactions = normalizeChatInteractions([
    { id: 'a', questions: [], status: 'odd', messageId: 'm1', deferrable: 'yes' },
    { id: 'b', questions: [], kind: 'secret' },
    { id: 'c', questions: [], kind: 'secret', secret: { name: 'KEY' }, status: 'answered' },
    { id: 'd', questions: [], kind: 'secret-import', secretImport },
    { id: 'e', questions: [], kind: 'secret-import', secretImport: { ...secretImport, disk: 'c' } },
    { id: 'f' },
    { id: '', questions: [] },
  ])
  const blank = { turnId: '', createdAt: '', deferrable: false, questions: [] }
  expect(interactions).toStrictEqual([
    { ...blank, id: 'a', kind: 'ask', status: 'pending', messageId: 'm1' },
    { ...blank, id: 'c', kind: 'secret', status: 'answered', secret: { name: 'KEY' } },
    {
      ...blank,
      id: 'd',
      kind: 'secret-import',
      status: 'pending',
      secretImport: {
        name: 'KEY',
        disk: 'vm',
        path: '/a',
        bytes: 3,
        digest: 'd',
        deleteAfter: true,
      },
    },
  ])
  expect(normalizeChatInteractions([])).toBeUndefined()
})

const WEEK_MS = 604_800_000

test.each([
  ['after exactly a week', {}, WEEK_MS, 'pending'],
  ['a moment later', {}, WEEK_MS + 1, 'expired'],
  ['when the agent waits for it', { deferrable: false }, 2 * WEEK_MS, 'pending'],
  ['once answered', { status: 'answered' as const }, 2 * WEEK_MS, 'answered'],
])('a request shows %s as it should', (_, change, age, status) => {
  const now = Date.parse(askedAt) + age
  expect(effectiveInteractionStatus({ ...ask, ...change }, now)).toBe(status)
})

test('a question is superseded by what the user says later, if that reached the agent', () => {
  const said = (minute: number, change: Partial<ChatMessage> = {}): ChatMessage => ({
    id: `m${minute}`,
    role: 'user',
    content: 'Hi',
    createdAt: `2026-01-01T00:0${minute}:00.000Z`,
    ...change,
  })
  const messages = [
    said(1),
    said(2, { origin: 'free-chat-insert' }),
    said(3, { origin: 'timer' }),
    said(4, { clientDelivery: 'failed' }),
    said(5, { role: 'assistant' }),
    said(6, { createdAt: 'never' }),
  ]
  const time = latestUserMessageTime(messages)
  expect(time).toBe(Date.parse('2026-01-01T00:02:00.000Z'))
  expect(isAskSupersededBy(ask, time)).toBe(true)
  expect(isAskSupersededBy(ask, Date.parse(askedAt))).toBe(false)
  expect(isAskSupersededBy({ ...ask, kind: 'secret' }, time)).toBe(false)
  expect(latestUserMessageTime([])).toBe(0)
})

test.each<[string, Partial<ChatInteraction>, number, boolean]>([
  ['waits', {}, 0, true],
  ['is answered', { status: 'answered' }, 0, false],
  ['has expired', {}, 8, false],
  ['is for a key', { kind: 'secret' }, 0, false],
  ['was asked before the last message', { createdAt: '2025-12-31T00:00:00.000Z' }, 0, false],
])('a question that %s', (_case, change, daysLater, isOpen) => {
  const messages = [
    { role: 'assistant', interactions: [{ ...ask, ...change }] },
    { role: 'user', createdAt: askedAt },
  ] as ChatMessage[]
  const now = Date.parse(askedAt) + daysLater * 24 * 3600_000
  expect(hasOpenQuestion(messages, now)).toBe(isOpen)
})

test('only questions that the turn does not wait for become a card of their message', () => {
  const question = { id: 'q', prompt: 'Why?', options: [], allowMultiple: false, allowOther: true }
  const request = { id: 'r', messageId: 'm', deferrable: true, questions: [question] }
  expect(toDeferredAskInteraction({ ...request, createdAt: askedAt }, 't1')).toEqual({
    ...ask,
    id: 'r',
    questions: [question],
  })
  const handoff = { reason: 'Sign in', screenId: 's', expiresAt: askedAt }
  for (const change of [{ questions: [] }, { deferrable: false }, { messageId: '' }, { handoff }]) {
    expect(toDeferredAskInteraction({ ...request, ...change }, 't1')).toBeNull()
  }
})

test('an interaction replaces the one with its id in place', () => {
  const other = { ...ask, id: 'i2' }
  const answered = { ...ask, status: 'answered' as const }
  expect(upsertInteraction([ask, other], answered)).toEqual([answered, other])
  expect(upsertInteraction(undefined, ask)).toEqual([ask])
})
