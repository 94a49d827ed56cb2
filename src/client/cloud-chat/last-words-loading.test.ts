import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch } from '@/api/http/fetch.stub'
import type { ChatSession } from '@/foundation/records/chat-records'
import { knownLastWords } from '../chats/last-words'
import { newChatSession } from '../chats/new-session'
import { openTestOwners } from '../test-owners'
import { lastWordsMembers } from './last-words-loading'

afterEach(() => vi.unstubAllGlobals())

const MONDAY = '2026-03-02T10:00:00Z'
const TUESDAY = '2026-03-03T10:00:00Z'

async function hold(fields: Partial<ChatSession> = {}) {
  const chat = newChatSession({
    id: 'chat',
    cloudChat: true,
    serverSessionId: 'remote',
    serverLastMessageAt: MONDAY,
    ...fields,
  })
  const owners = await openTestOwners(chat)
  const listing = { isAhead: () => chat.serverLastMessageAt === TUESDAY }
  const { loadLastWords } = lastWordsMembers({ ...owners, listing })
  return { ...owners, chat, loadLastWords, load: () => loadLastWords(['chat', 'gone']) }
}

const cloudChats = (length: number) =>
  Array.from({ length }, (_, n) =>
    newChatSession({
      id: `${n}`,
      cloudChat: true,
      serverSessionId: `remote-${n}`,
      serverLastMessageAt: MONDAY,
    }),
  )

const answer = (...texts: string[]) =>
  [200, { id: 'remote', messages: texts.map((content, id) => ({ id, content })) }] as [
    number,
    object,
  ]

test('asks once for what was said last, and again when more was said', async () => {
  const { chat, chats, load } = await hold()
  const told = vi.fn()
  chats.onChange(told)
  const sent = answerFetch(answer('**See** you', '<think>hm</think>'), answer('Hello'))
  await Promise.all([load(), load()])
  await load()
  expect(knownLastWords(chat)).toBe('See you')
  expect(sent).toHaveLength(1)
  expect(told).toHaveBeenCalledOnce()

  chat.serverLastMessageAt = TUESDAY
  expect(knownLastWords(chat)).toBeUndefined()
  await load()
  expect(knownLastWords(chat)).toBe('Hello')
})

test('a lost connection is worth another try, a refusal is not', async () => {
  const { chat, load } = await hold()
  const sent = answerFetch(new Error('offline'), [403, { error: 'No' }])
  for (let round = 0; round < 3; round++) await load()
  expect(sent).toHaveLength(2)
  expect(knownLastWords(chat)).toBeUndefined()
})

test('half a reply that another device waits for is not kept as the last words', async () => {
  const { chat, load } = await hold()
  const [status, half] = answer('Your')
  answerFetch([status, { ...half, activeTurn: { turnId: 't', lastEventSeq: 3 } }], answer('Yours'))
  await load()
  expect(knownLastWords(chat)).toBeUndefined()
  await load()
  expect(knownLastWords(chat)).toBe('Yours')
})

test('nobody asks for chats whose messages are here, nor keeps words of the account before', async () => {
  const message = { id: 'm', role: 'user' as const, content: 'Here', createdAt: MONDAY }
  const held = await hold({ messages: [message] })
  const sent = answerFetch(answer('Theirs'))
  await held.load()
  expect(sent).toEqual([])

  const { chat, chats, load } = await hold()
  answerFetch(answer('Theirs'))
  const loading = load()
  await chats.load()
  await loading
  expect(chat.lastWords).toBeUndefined()
})

test('a chat that went on elsewhere is brought up to date once for each new message', async () => {
  const message = { id: 'm', role: 'user' as const, content: 'Here', createdAt: MONDAY }
  const { chat, sync, load } = await hold({ messages: [message] })
  await load()
  expect(sync.refresh).not.toHaveBeenCalled()
  chat.serverLastMessageAt = TUESDAY
  sync.refresh.mockResolvedValueOnce('network')
  for (let round = 0; round < 4; round++) await load()
  expect(sync.refresh).toHaveBeenCalledTimes(2)
})

test('a long list leaves room for other requests', async () => {
  const { chats: book, loadLastWords } = await hold()
  const chats = cloudChats(10)
  for (const chat of chats) book.add(chat)
  let underWay = 0
  let most = 0
  vi.stubGlobal('fetch', async () => {
    most = Math.max(most, ++underWay)
    await Promise.resolve()
    underWay -= 1
    return Response.json({ id: 'remote', messages: [{ id: 'm', content: 'Hi' }] })
  })
  await loadLastWords(chats.map(({ id }) => id))
  expect(chats.map(knownLastWords)).toEqual(chats.map(() => 'Hi'))
  expect(most).toBeLessThan(5)
})

test('chats that the user scrolled past do not delay the others', async () => {
  const { chats: book, loadLastWords } = await hold()
  const chats = cloudChats(20)
  for (const chat of chats) book.add(chat)
  const ids = chats.map(({ id }) => id)
  const sent = answerFetch(...chats.map(() => answer('Hi')))
  const past = new AbortController()
  const loadingPast = loadLastWords(ids.slice(0, 15), past.signal)
  past.abort()
  await Promise.all([loadingPast, loadLastWords(ids.slice(15))])
  expect(sent.length).toBeLessThan(10)
  expect(chats.slice(15).map(knownLastWords)).toEqual(Array(5).fill('Hi'))

  await loadLastWords(ids)
  expect(chats.map(knownLastWords)).toEqual(Array(20).fill('Hi'))
})
