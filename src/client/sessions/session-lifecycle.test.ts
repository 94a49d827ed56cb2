/*
 * Checks how chats are created, opened and deleted, against a client whose server, folders and
 * refreshes are mocks. Each test puts records into client._sessions with hold, sets how a refresh
 * or the registry check ends, and then looks at the answer and at which mocks were called. The
 * client, the sign-in and the free chat default are reset before each test.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { normalizeChatSettings } from '@/foundation/records/client-settings'
import type { CloudRefreshOutcome } from '../cloud-chat/cloud-session-sync'
import type { MobileClient } from '../mobile-client'
import { newChatSession } from './new-session'
import { type SessionLifecycleMembers, sessionLifecycleMembers } from './session-lifecycle'
import { sessionProjectionMembers } from './session-projections'

const row: ChatMessage = { id: 'm', role: 'user', content: 'Hi', createdAt: '2026-01-01T00:00:00Z' }
const auth = { webUrl: 'http://server', accessToken: 't', deviceId: 'd' }

let client: ReturnType<typeof makeClient>
let chats: SessionLifecycleMembers
let isSignedIn: boolean
let freeChatDefault: boolean

function makeClient() {
  const slice = {
    accountEpoch: 0,
    cloudWorkspaceMirror: {
      clearSession: vi.fn(),
      getItems: () => [],
      // Rejects in every test, so opening a chat must not depend on it.
      getSnapshots: () => [],
      reconcileSession: vi.fn(async () => Promise.reject(new Error('offline'))),
    } as unknown as MobileClient['cloudWorkspaceMirror'],
    getAvailableModels: () => [],
    pollCloudSession: vi.fn(async () => null),
    workspaceFS: {
      mkdir: vi.fn(async () => {}),
      deleteDirectory: vi.fn(async () => Promise.reject(new Error('no such folder'))),
    } as unknown as MobileClient['workspaceFS'],
    _activeTurnSessionIds: new Set<string>(),
    _cloudAgentActivity: new Map(),
    _cloudSessionNeedsServerRefresh: () => false,
    _cutOffLocalTurn: () => false,
    _deleteCloudSessionOnServer: vi.fn(async () => {}),
    _ensureCloudRegistryFresh: vi.fn(async () => {}),
    // Reads isSignedIn at each call, so a test can sign out after the client is made.
    _getCloudAuth: () => (isSignedIn ? auth : null),
    _hydrateSessions: async () => {},
    _leaveCloudTurn: vi.fn(),
    _loadChatSettings: () => normalizeChatSettings({ freeChatDefault }),
    _notifySessionsListChanged: vi.fn(),
    _persistSessions: vi.fn(() => true),
    _refreshCloudSession: vi.fn(async (): Promise<CloudRefreshOutcome> => 'ok'),
    _requireCloudAuth: () => auth,
    _sessions: new Map<string, ChatSession>(),
    _stopCloudTurnSubscription: vi.fn(),
    _touchCloudTranscriptLru: vi.fn(),
    _whenPersisted: async () => {},
  }
  // The spread copies the fields but shares the maps. A chat added later is seen by the
  // projections as well, while a function replaced on client does not change the one in slice.
  return { ...slice, ...sessionProjectionMembers(slice) }
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  isSignedIn = true
  freeChatDefault = true
  client = makeClient()
  chats = sessionLifecycleMembers(client)
})

/**
 * The id is 'a' unless given, so a second call within a test replaces the chat of the first.
 */
function hold(fields: Partial<ChatSession>): ChatSession {
  const session = newChatSession({ id: 'a', ...fields })
  client._sessions.set(session.id, session)
  return session
}

it('begins a local chat with the choices of the user', async () => {
  const { id } = await chats.createSession({ initialMessages: [row] })
  const session = client._sessions.get(id)
  expect(session).toMatchObject({ title: 'New Chat', messages: [row], freeChat: true })
  // The message must be a copy, so that later changes to the chat do not reach the caller's
  // object.
  expect(session?.messages[0]).not.toBe(row)
  // A chat that begins free has a cut from its very start: the time is that of its creation, and
  // no message is named, although one was passed in.
  expect(session?.freeChatCuts).toEqual([{ at: session?.createdAt, freeChat: true }])
  expect(client.workspaceFS.mkdir).toHaveBeenCalledWith(`sessions/${id}`)

  freeChatDefault = false
  expect(await chats.createSession({ title: 'Trip', modelId: 'm' })).toMatchObject({
    ...{ title: 'Trip', modelId: 'm', freeChat: undefined, freeChatCuts: undefined },
  })
})

it('makes one record for a chat that the server has, however often it is asked for', async () => {
  // The id is trimmed to s1. The initial messages are not taken over, since the chat already
  // exists on the server.
  const options = { cloudChat: true, existingServerSessionId: ' s1 ', initialMessages: [row] }
  // Both calls start before either has ended, so the second must find the record of the first and
  // not add its own.
  const details = await Promise.all([chats.createSession(options), chats.createSession(options)])
  expect(client._sessions.size).toBe(1)
  expect(details[1]).toEqual(details[0])
  expect(details[0]).toMatchObject({
    ...{ messages: [], serverSessionId: 's1', llmSessionId: 's1', modelId: 'auto' },
  })

  // A refused chat must not leave a record behind, so the count stays at 1.
  isSignedIn = false
  await expect(chats.createSession({ cloudChat: true })).rejects.toThrow('云端聊天需要登录')
  expect(client._sessions.size).toBe(1)
})

// Each row gives how the refresh ends, whether messages are on the device, and the expected
// failure. A chat that is gone fails even with messages here. After a network or other error,
// stored messages are enough to open it; without them the error is 0 or 500.
it.each<[CloudRefreshOutcome, boolean, { status: number; message: string } | null]>([
  ['ok', false, null],
  ['gone', true, { status: 404, message: 'Chat session not found' }],
  ['network', true, null],
  ['error', true, null],
  ['network', false, { status: 0, message: expect.stringContaining('Check your connection') }],
  ['error', false, { status: 500, message: 'Failed to load cloud session.' }],
])('opens a chat whose refresh ends as "%s" (messages here: %s)', async (outcome, has, failure) => {
  // Only llmSessionId is set, yet the opened chat is expected to have s1 as its serverSessionId
  // too.
  hold({ cloudChat: true, llmSessionId: 's1', messages: has ? [row] : [] })
  client._refreshCloudSession.mockResolvedValue(outcome)
  const opened = chats.getSession('a', { forceRefresh: true })
  if (failure) await expect(opened).rejects.toMatchObject(failure)
  else expect(await opened).toMatchObject({ id: 'a', serverSessionId: 's1' })
  // A forced refresh asks for this one chat and leaves the list of all alone.
  expect(client._ensureCloudRegistryFresh).not.toHaveBeenCalled()
})

it('opens a chat from the device when that is enough', async () => {
  await expect(chats.getSession('a')).rejects.toMatchObject({ status: 404 })
  hold({})
  expect(await chats.getSession('a')).toMatchObject({ id: 'a', cloudChat: false })

  // Without a server id there is nowhere to load from, so an empty cloud chat fails with status 0.
  // With one message, as below, it opens.
  hold({ cloudChat: true })
  await expect(chats.getSession('a')).rejects.toMatchObject({ status: 0 })
  hold({ cloudChat: true, messages: [row] })
  expect((await chats.getSession('a')).messages).toEqual([row])

  // Linked, and no refresh is called for, so it opens even without messages, though the
  // reconciling of its workspace fails.
  hold({ cloudChat: true, serverSessionId: 's1' })
  expect(await chats.getSession('a')).toMatchObject({ id: 'a' })
  expect(client.cloudWorkspaceMirror.reconcileSession).toHaveBeenCalled()
  expect(client._refreshCloudSession).not.toHaveBeenCalled()

  // The registry check can remove the chat while it is being opened; that must end as not found.
  client._ensureCloudRegistryFresh.mockImplementation(async () => client._sessions.clear())
  await expect(chats.getSession('a')).rejects.toThrow('Chat session not found')
})

it('asks what runs in the background of a stored chat, once after each start', async () => {
  hold({ cloudChat: true, serverSessionId: 's1', messages: [row] })
  await chats.getSession('a')
  expect(client.pollCloudSession).toHaveBeenCalledExactlyOnceWith('a')
  // Once an activity is recorded for the chat, even an idle one, opening it again does not poll.
  client._cloudAgentActivity.set('a', { state: 'idle' })
  await chats.getSession('a')
  expect(client.pollCloudSession).toHaveBeenCalledOnce()
})

it('loads a chat that is not on the device without waiting for the list of all', async () => {
  hold({ cloudChat: true, serverSessionId: 's1' })
  client._cloudSessionNeedsServerRefresh = () => true
  // This promise never ends, so the test would hang if opening the chat waited for the registry.
  client._ensureCloudRegistryFresh.mockReturnValue(new Promise(() => {}))
  expect(await chats.getSession('a')).toMatchObject({ id: 'a' })
  expect(client._refreshCloudSession).toHaveBeenCalledOnce()
})

it('deletes a chat here and on the server, and says that none may be left', async () => {
  const session = hold({ cloudChat: true, serverSessionId: 's1' })
  // The mock of deleteDirectory rejects, and still the deletion succeeds: a missing folder must
  // not stop it.
  expect((await chats.deleteSession('a')).sessions).toEqual([])
  expect(client._deleteCloudSessionOnServer).toHaveBeenCalledWith('a', session)
  // Without mayBeEmpty, deleting the last chat could not be told from a map that is empty by
  // mistake.
  expect(client._persistSessions).toHaveBeenCalledWith({ mayBeEmpty: true })
  expect(client.workspaceFS.deleteDirectory).toHaveBeenCalledWith('sessions/a')
  // Deleting an unknown id resolves as well and does not throw.
  expect((await chats.deleteSession('unknown')).sessions).toEqual([])
})
