import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import type { DataFiles } from '@/platform/files/files'
import { createMemoryFiles } from '@/platform/files/files.memory'
import { SessionPersistence } from '@/vault/session-persistence'
import { ChatBook, type ChatChange } from './chat-book'
import { newChatSession } from './new-session'

let files: DataFiles
let profile: string
let chats: ChatBook

beforeEach(() => {
  for (const level of ['debug', 'info', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined)
  }
  stubLocalStorage()
  files = createMemoryFiles()
  profile = 'u1'
  start()
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

function start(): void {
  chats = new ChatBook(() => profile, new SessionPersistence(files))
}

const time = '2026-01-01T00:00:00Z'
const row = (id: string, fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  role: 'user',
  content: id,
  createdAt: time,
  ...fields,
})
const chat = (id: string, fields: Partial<ChatSession> = {}) =>
  newChatSession({ id, createdAt: time, updatedAt: time, messages: [row('m')], ...fields })

async function storedIn(path: string): Promise<unknown> {
  return JSON.parse(await files.readText(path))
}
const idsOf = () => chats.all().map(({ id }) => id)

it('writes the chats as they are in the end, and finds them again', async () => {
  await chats.whenLoaded()
  const talk = chat('talk', { freeChat: undefined })
  chats.add(talk)
  chats.change(talk, { messages: [...talk.messages, row('m2')] })
  chats.add(chat('empty', { messages: [] }))
  await chats.whenSaved()
  expect(chats.diagnostics).toMatchObject({
    lastPersistError: null,
    lastPersistBytes: (await files.stat('users/u1/sessions.json')).size,
  })
  start()
  await chats.whenLoaded()
  expect(chats.all()).toEqual([talk, chat('empty', { messages: [] })])
})

it('tells of each change, also when a listener fails, and of nothing that changed nothing', async () => {
  await chats.whenLoaded()
  const told: ChatChange[] = []
  chats.onChange(() => {
    throw new Error('a faulty screen')
  })
  const stop = chats.onChange((change) => told.push(change))
  const talk = chat('talk')
  const tell = (kind: ChatChange['kind']) => ({ kind, chat: talk })
  chats.add(talk)
  chats.change(talk, (it) => {
    it.title = 'Trip'
  })
  chats.change(talk, () => false)
  chats.announce(talk)
  chats.remove('talk')
  chats.remove('talk')
  chats.change(talk, { title: 'of a chat that is gone' })
  expect(told).toEqual([tell('added'), tell('changed'), tell('changed'), tell('removed')])
  expect(talk.title).toBe('Trip')
  stop()
  chats.add(talk)
  expect(told).toHaveLength(4)
  expect(() => chats.require('other')).toThrow('Session not found')
})

it('stores that the last chat was deleted, and never an empty list without that', async () => {
  await files.write('users/u1/sessions.json', JSON.stringify([chat('a')]))
  await chats.whenLoaded()
  chats.remove('a')
  await chats.whenSaved()
  expect(await storedIn('users/u1/sessions.json')).toEqual([])

  await files.write('users/u1/sessions.json', JSON.stringify([chat('a')]))
  chats.save()
  await chats.whenSaved()
  expect(await storedIn('users/u1/sessions.json')).toHaveLength(1)
})

it('puts stored chats right', async () => {
  const rows = Array.from({ length: 500 }, (_, index) =>
    row(`${index}`, index >= 300 && index <= 305 ? {} : { ordinal: index }),
  )
  const cursor = { revision: 1, firstOrdinal: 0, hasOlder: false, rowFormat: 2 } as const
  const stored = [
    chat('cloud', { cloudChat: true, messages: rows, cloudTranscript: cursor }),
    { title: 'without an id' },
    chat('sending', {
      cloudChat: true,
      messages: [
        row('m', { clientDelivery: 'sending' }),
        row('awaited', { role: 'assistant', content: '' }),
      ],
    }),
    { ...chat('broken'), cloudTranscript: { revision: 'x' }, messages: [null, row('m')] },
    { ...chat('broken too'), messages: undefined, cloudTranscript: cursor },
  ]
  await files.write('users/u1/sessions.json', JSON.stringify(stored))
  await chats.whenLoaded()

  const cloud = chats.get('cloud')
  expect(cloud?.messages).toHaveLength(194)
  expect(cloud?.cloudTranscript).toEqual({ ...cursor, firstOrdinal: 306, hasOlder: true })
  expect(chats.get('sending')?.messages).toEqual([row('m', { clientDelivery: 'failed' })])
  expect(chats.get('broken')).toEqual(chat('broken'))
  expect(chats.get('broken too')).toEqual(chat('broken too', { messages: [] }))
  expect(chats.all()).toHaveLength(4)
})

it('ends a reply that the last run was still writing, as far as it had come', async () => {
  await chats.whenLoaded()
  const reply = row('r', { role: 'assistant', content: 'Once upon' })
  chats.add(chat('talk', { messages: [row('m'), reply] }))
  await chats.whenSaved()
  reply.content += ' a time'
  reply.toolExecutions = [{ id: 't', toolName: 'x', status: 'running' }]
  chats.save()
  await chats.whenSaved()

  start()
  await chats.whenLoaded()
  expect(chats.get('talk')?.messages.at(-1)).toMatchObject({
    content: 'Once upon a time',
    turnOutcome: 'stopped',
    toolExecutions: [{ status: 'error' }],
  })
})

it('goes on without chats when the file is unreadable, and sets it aside', async () => {
  await files.write('users/u1/sessions.json', '{"a":1}')
  await chats.whenLoaded()
  expect(chats.diagnostics.lastLoadError).toBe('Error: sessions.json is not an array')
  chats.add(chat('a'))
  await chats.whenSaved()
  expect(await storedIn('users/u1/sessions.json')).toEqual([chat('a')])
  expect(await storedIn('users/u1/sessions.json.bad')).toEqual({ a: 1 })
})

it('keeps what a chat was when the account changes before it is written', async () => {
  await files.write('users/u2/sessions.json', JSON.stringify([chat('of u2')]))
  await chats.whenLoaded()
  chats.add(chat('of u1'))
  profile = 'u2'
  const bound = chats.load()
  profile = 'u3'
  await Promise.all([bound, chats.load()])
  expect(idsOf()).toEqual([])
  profile = 'u2'
  void chats.load()
  await chats.whenLoaded()
  expect(idsOf()).toEqual(['of u2'])
  expect(await storedIn('users/u1/sessions.json')).toEqual([chat('of u1')])
})

it('loads the chats before it writes any', async () => {
  await files.write('users/u1/sessions.json', JSON.stringify([chat('a')]))
  const loaded = vi.fn(() => idsOf())
  chats.onLoaded(loaded)
  chats.save()
  await chats.whenSaved()
  expect(loaded).toHaveReturnedWith(['a'])
  expect(await storedIn('users/u1/sessions.json')).toEqual([chat('a')])
})

it('tells once of a write that failed', async () => {
  await chats.whenLoaded()
  files.write = () => Promise.reject(new DOMException('full', 'QuotaExceededError'))
  chats.save()
  chats.save()
  await chats.whenSaved()
  expect(chats.diagnostics.lastPersistError).toBe('QuotaExceededError: full')
  expect(console.error).toHaveBeenCalledTimes(1)
})
