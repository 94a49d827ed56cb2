import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '@/api/http/answered-fetch'
import type { ChatSession } from '@/foundation/records/chat-records'
import { knownLastWords } from '../sessions/last-words'
import { newChatSession } from '../sessions/new-session'
import { lastWordsMembers } from './last-words-loading'

afterEach(() => vi.unstubAllGlobals())

const MONDAY = '2026-03-02T10:00:00Z'
const TUESDAY = '2026-03-03T10:00:00Z'

function hold(fields: Partial<ChatSession> = {}) {
  const chat = newChatSession({
    id: 'chat',
    cloudChat: true,
    serverSessionId: 'remote',
    serverLastMessageAt: MONDAY,
    ...fields,
  })
  const client = {
    accountEpoch: 0,
    _activeTurnSessionIds: new Set<string>(),
    _cloudSessionNeedsServerRefresh: () => chat.serverLastMessageAt === TUESDAY,
    _getCloudAuth: () => TEST_AUTH,
    _notifySessionsListChanged: vi.fn(),
    _persistSessions: vi.fn(() => true),
    _refreshCloudSession: vi.fn(async () => 'ok' as const),
    _resolveCloudServerSessionId: () => 'remote',
    _sessions: new Map([[chat.id, chat]]),
  }
  const { loadLastWords } = lastWordsMembers(client)
  return { chat, client, load: () => loadLastWords(['chat', 'gone']) }
}

const answer = (...texts: string[]) =>
  [200, { id: 'remote', messages: texts.map((content, id) => ({ id, content })) }] as [
    number,
    object,
  ]

test('asks once for what was said last, and again when more was said', async () => {
  const { chat, client, load } = hold()
  const sent = answerFetch(answer('**See** you', '<think>hm</think>'), answer('Hello'))
  await Promise.all([load(), load()])
  await load()
  expect(knownLastWords(chat)).toBe('See you')
  expect(sent).toHaveLength(1)
  expect(client._notifySessionsListChanged).toHaveBeenCalledOnce()

  chat.serverLastMessageAt = TUESDAY
  expect(knownLastWords(chat)).toBeUndefined()
  await load()
  expect(knownLastWords(chat)).toBe('Hello')
})

test('a lost connection is worth another try, a refusal is not', async () => {
  const { chat, load } = hold()
  const sent = answerFetch(new Error('offline'), [403, { error: 'No' }])
  for (let round = 0; round < 3; round++) await load()
  expect(sent).toHaveLength(2)
  expect(knownLastWords(chat)).toBeUndefined()
})

test('nobody asks for chats whose messages are here, nor keeps words of the account before', async () => {
  const message = { id: 'm', role: 'user' as const, content: 'Here', createdAt: MONDAY }
  const { chat, client, load } = hold()
  const sent = answerFetch(answer('Theirs'))
  await hold({ messages: [message] }).load()
  expect(sent).toEqual([])

  const loading = load()
  client.accountEpoch += 1
  await loading
  expect(chat.lastWords).toBeUndefined()
})

test('a chat that went on elsewhere is brought up to date, once for each new message', async () => {
  const message = { id: 'm', role: 'user' as const, content: 'Here', createdAt: MONDAY }
  const { chat, client, load } = hold({ messages: [message] })
  await load()
  expect(client._refreshCloudSession).not.toHaveBeenCalled()
  chat.serverLastMessageAt = TUESDAY
  await load()
  await load()
  expect(client._refreshCloudSession).toHaveBeenCalledExactlyOnceWith('chat')
})

test('a long list leaves room for other requests', async () => {
  const { client } = hold()
  const chats = Array.from({ length: 10 }, (_, n) =>
    newChatSession({ id: `${n}`, cloudChat: true, serverLastMessageAt: MONDAY }),
  )
  client._sessions = new Map(chats.map((chat) => [chat.id, chat]))
  let underWay = 0
  let most = 0
  vi.stubGlobal('fetch', async () => {
    most = Math.max(most, ++underWay)
    await Promise.resolve()
    underWay -= 1
    return Response.json({ id: 'remote', messages: [{ id: 'm', content: 'Hi' }] })
  })
  await lastWordsMembers(client).loadLastWords(client._sessions.keys())
  expect(chats.map(knownLastWords)).toEqual(chats.map(() => 'Hi'))
  expect(most).toBeLessThan(5)
})

test('chats that the user scrolled past do not delay the others', async () => {
  const { client } = hold()
  const chats = Array.from({ length: 20 }, (_, n) =>
    newChatSession({ id: `${n}`, cloudChat: true, serverLastMessageAt: MONDAY }),
  )
  client._sessions = new Map(chats.map((chat) => [chat.id, chat]))
  const ids = [...client._sessions.keys()]
  const sent = answerFetch(...chats.map(() => answer('Hi')))
  const { loadLastWords } = lastWordsMembers(client)
  const past = new AbortController()
  const loadingPast = loadLastWords(ids.slice(0, 15), past.signal)
  past.abort()
  await Promise.all([loadingPast, loadLastWords(ids.slice(15))])
  expect(sent.length).toBeLessThan(10)
  expect(chats.slice(15).map(knownLastWords)).toEqual(Array(5).fill('Hi'))

  await loadLastWords(ids)
  expect(chats.map(knownLastWords)).toEqual(Array(20).fill('Hi'))
})
