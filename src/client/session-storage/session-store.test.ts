/*
 * Checks the session store against in-memory files and a hand-made client, by what ends up in the
 * map of chats and in users/<profile>/sessions.json. The files, the profile, the client and the
 * store are made anew before each test. Calling start() again within a test plays a restart: the
 * map is empty, while the files stay. The tests change client._sessions directly, ask for a write
 * with _persistSessions, and await _finishWriting before they read a file, since the write is only
 * queued.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { Listeners } from '@/foundation/state/listeners'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import type { DataFiles } from '@/platform/files/files'
import { createMemoryFiles } from '@/platform/files/files.memory'
import { UnsavedTexts } from '@/vault/files/unsaved-texts'
import { SessionPersistence } from '@/vault/session-persistence'
import type { MobileClient } from '../mobile-client'
import { newChatSession } from '../sessions/new-session'
import type { LocalTurnToken } from '../turns/turn-registry'
import { type SessionStoreMembers, sessionStoreMembers } from './session-store'

let files: DataFiles
let profile: string
let client: Pick<MobileClient, '_localTurns' | '_sessions' | '_sessionsHydrated'>
let store: SessionStoreMembers
/**
 * Made once and passed to every store, so a held text outlives its test. Only the last test holds
 * one, which leaves the others unaffected.
 */
const unsavedTexts = new UnsavedTexts()

beforeEach(() => {
  // Keeps the output quiet, and lets the last test count the calls of console.error.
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
  const made = {
    sessionPersistence: new SessionPersistence(files),
    syncManager: { vaultFS: { unsavedTexts } } as MobileClient['syncManager'],
    releaseMemoryPressure: () => {},
    _resetTranscriptLrus: () => {},
    _dedupeLocalCloudSessions: () => 0,
    _localTurns: new Map(),
    // Read at each call, so a test changes the account by assigning to profile.
    _profileStorageId: () => profile,
    _sessionStorageDiagnostics: {
      lastPersistError: null,
      lastPersistAt: null,
      lastLoadError: null,
      lastPersistBytes: 0,
      recoveredFromServerAt: null,
      lastRecoveredCount: 0,
    },
    _sessionUpdatedListeners: new Listeners(),
    _sessionsListListeners: new Listeners(),
    _sessions: new Map<string, ChatSession>(),
    _sessionsHydrated: false,
  } satisfies Partial<MobileClient>
  // Test and store share this one object: a chat put into client._sessions is at once what the
  // store sees.
  client = made
  store = sessionStoreMembers(made)
}

const time = '2026-01-01T00:00:00Z'
const row = (id: string, fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  role: 'user',
  content: id,
  createdAt: time,
  ...fields,
})
/**
 * The times are fixed, so two calls with the same arguments give equal chats, and a stored chat
 * can be compared with a newly made one.
 */
const chat = (id: string, fields: Partial<ChatSession> = {}) =>
  newChatSession({ id, createdAt: time, updatedAt: time, messages: [row('m')], ...fields })

async function storedIn(path: string): Promise<unknown> {
  return JSON.parse(await files.readText(path))
}

it('writes the chats as they are in the end, and finds them again', async () => {
  await store._hydrateSessions()
  // JSON drops a key whose value is undefined, and toEqual treats such a key as missing, so the
  // chat read back still matches.
  const talk = chat('talk', { freeChat: undefined })
  client._sessions.set('talk', talk)
  expect(store._persistSessions()).toBe(true)
  // Added after the first write was asked for: the file must hold the chats as they are when
  // writing ends, not as they were at the first call.
  talk.messages.push(row('m2'))
  client._sessions.set('empty', chat('empty', { messages: [] }))
  store._persistSessions()
  await store._finishWriting()
  expect(store.getSessionStorageDiagnostics()).toMatchObject({
    sessionCount: 2,
    lastPersistError: null,
    lastPersistBytes: (await files.stat('users/u1/sessions.json')).size,
  })
  start()
  await store._hydrateSessions()
  expect([...client._sessions.values()]).toEqual([talk, chat('empty', { messages: [] })])
})

it('stores that the last chat was deleted', async () => {
  await files.write('users/u1/sessions.json', JSON.stringify([chat('a')]))
  await store._hydrateSessions()
  client._sessions.clear()
  // An empty map alone must not wipe the file, so the one stored chat stays. Only the call with
  // mayBeEmpty below may leave an empty list.
  store._persistSessions()
  await store._finishWriting()
  expect(await storedIn('users/u1/sessions.json')).toHaveLength(1)
  store._persistSessions({ mayBeEmpty: true })
  await store._finishWriting()
  expect(await storedIn('users/u1/sessions.json')).toEqual([])
})

it('puts stored chats right', async () => {
  // Rows 300 to 305 have no ordinal. The unbroken run at the end is 306 to 499, which is the 194
  // messages expected below, with firstOrdinal 306 and older ones left to load.
  const rows = Array.from({ length: 500 }, (_, index) =>
    row(`${index}`, index >= 300 && index <= 305 ? {} : { ordinal: index }),
  )
  const cursor = { revision: 1, firstOrdinal: 0, hasOlder: false, rowFormat: 2 } as const
  // Five entries, of which four survive: the one without an id is dropped. The others lose only
  // what cannot be used, such as a null message, a malformed cursor, or a cursor without its
  // messages.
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
  await store._hydrateSessions()

  const cloud = client._sessions.get('cloud')
  expect(cloud?.messages).toHaveLength(194)
  expect(cloud?.cloudTranscript).toEqual({ ...cursor, firstOrdinal: 306, hasOlder: true })
  // No request survives a restart, so the message being sent counts as failed, and the empty reply
  // that waited for it is gone.
  expect(client._sessions.get('sending')?.messages).toEqual([
    row('m', { clientDelivery: 'failed' }),
  ])
  expect(client._sessions.get('broken')).toEqual(chat('broken'))
  expect(client._sessions.get('broken too')).toEqual(chat('broken too', { messages: [] }))
  expect(client._sessions.size).toBe(4)
})

it('ends a reply that the last run was still writing, as far as it had come', async () => {
  await store._hydrateSessions()
  const reply = row('r', { role: 'assistant', content: 'Once upon' })
  client._sessions.set('talk', chat('talk', { messages: [row('m'), reply] }))
  store._persistSessions()
  await store._whenPersisted()
  // The reply grows without another _persistSessions. The entry in _localTurns is what makes
  // _finishWriting save once more.
  reply.content += ' a time'
  reply.toolExecutions = [{ id: 't', toolName: 'x', status: 'running' }]
  client._localTurns.set('talk', {} as LocalTurnToken)
  await store._finishWriting()

  start()
  await store._hydrateSessions()
  expect(client._sessions.get('talk')?.messages.at(-1)).toMatchObject({
    content: 'Once upon a time',
    turnOutcome: 'stopped',
    toolExecutions: [{ status: 'error' }],
  })
})

it('goes on without chats when the file is unreadable, and sets it aside', async () => {
  // Valid JSON, but not a list. The content must move to the .bad file, so that the next write
  // does not destroy it.
  await files.write('users/u1/sessions.json', '{"a":1}')
  await store._hydrateSessions()
  expect(store.getSessionStorageDiagnostics().lastLoadError).toBe(
    'Error: sessions.json is not an array',
  )
  client._sessions.set('a', chat('a'))
  store._persistSessions()
  await store._finishWriting()
  expect(await storedIn('users/u1/sessions.json')).toEqual([chat('a')])
  expect(await storedIn('users/u1/sessions.json.bad')).toEqual({ a: 1 })
})

it('keeps what a chat was when the account changes before it is written', async () => {
  await files.write('users/u2/sessions.json', JSON.stringify([chat('of u2')]))
  await store._hydrateSessions()
  client._sessions.set('of u1', chat('of u1'))
  store._persistSessions()
  // The write for u1 is still waiting here. It must go to the file of u1, although the profile has
  // changed by then.
  profile = 'u2'
  const bound = store._reloadSessions()
  // The account changes again while u2 is loading. u3 has no file, so the map must end up empty,
  // without the late chats of u2.
  profile = 'u3'
  await Promise.all([bound, store._reloadSessions()])
  expect([...client._sessions.keys()]).toEqual([])
  profile = 'u2'
  // Not awaited on purpose: _hydrateSessions must itself wait for the reload under way.
  void store._reloadSessions()
  await store._hydrateSessions()
  expect([...client._sessions.keys()]).toEqual(['of u2'])
  expect(await storedIn('users/u1/sessions.json')).toEqual([chat('of u1')])
})

it('loads the chats before it writes any', async () => {
  await files.write('users/u1/sessions.json', JSON.stringify([chat('a')]))
  // Nothing is loaded yet, so the empty map says nothing about the file. The write is refused, and
  // the stored chat is still there afterwards.
  expect(store._persistSessions()).toBe(false)
  await store._finishWriting()
  expect([...client._sessions.keys()]).toEqual(['a'])
  expect(await storedIn('users/u1/sessions.json')).toEqual([chat('a')])
})

it('saves open notes, and tells once of a write that failed', async () => {
  await store._hydrateSessions()
  const save = vi.fn(async () => {})
  unsavedTexts.hold('note.md', { save, drop: () => {} })
  // From here on each write fails. Two are asked for, yet the error may be logged only once.
  files.write = () => Promise.reject(new DOMException('full', 'QuotaExceededError'))
  store._persistSessions()
  store._persistSessions()
  await store._finishWriting()
  expect(save).toHaveBeenCalled()
  expect(store.getSessionStorageDiagnostics().lastPersistError).toBe('QuotaExceededError: full')
  expect(console.error).toHaveBeenCalledTimes(1)
})
