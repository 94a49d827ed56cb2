import { beforeEach, expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '@/api/http/answered-fetch'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { type SessionRewindMembers, sessionRewindMembers } from './session-rewind'

let client: Parameters<typeof sessionRewindMembers>[0]
let session: ChatSession
let isBusy: boolean
let rewind: SessionRewindMembers

const user = (id: string): ChatMessage => ({ id, role: 'user', content: id, createdAt: '' })
const reply = (id: string): ChatMessage => ({ id, role: 'assistant', content: '', createdAt: '' })

beforeEach(() => {
  isBusy = false
  session = { id: 'chat', messages: [] as ChatMessage[], cloudChat: false } as ChatSession
  client = {
    isSessionTurnActive: () => isBusy,
    _appendHarnessEvent: vi.fn(),
    _applyCloudSync: vi.fn(),
    _getCloudAuth: () => TEST_AUTH,
    _hydrateSessions: async () => {},
    _persistSessions: () => true,
    _sessions: new Map([['chat', session]]),
    _toSessionDetail: (record: ChatSession) => record,
    _whenPersisted: async () => {},
  } as unknown as typeof client
  rewind = sessionRewindMembers(client)
})

test('editing removes the message and all that follows, but never under a running reply', async () => {
  const messages = [user('a'), reply('r'), user('b'), reply('r2'), user('c')]
  session.messages = messages
  isBusy = true
  await expect(rewind.rewindSession('chat', 'b')).rejects.toThrow('Wait for the active response')
  isBusy = false
  expect(await rewind.truncateSessionLocal('chat', 'r')).toEqual({
    removedMessageCount: 0,
  })
  expect(await rewind.truncateSessionLocal('chat', 'b')).toEqual({
    removedMessageCount: 3,
  })
  expect((await rewind.rewindSession('chat', 'a')).messages).toEqual([])
  expect(client._appendHarnessEvent).toHaveBeenCalledTimes(2)
})

test('a cloud chat is rewound on the server, and loaded when the answer lacks it', async () => {
  Object.assign(session, { cloudChat: true, serverSessionId: 's1', messages: [user('a')] })
  const window = { firstOrdinal: 0, hasOlder: false }
  answerFetch(
    [200, { removedMessageCount: 1 }],
    [200, { id: 's1', messages: [], revision: 3, window }],
    [409, { error: 'Busy' }],
  )
  await rewind.rewindSession('chat', 'a')
  expect(client._applyCloudSync).toHaveBeenCalledWith(
    'chat',
    expect.objectContaining({ detail: expect.objectContaining({ revision: 3 }) }),
  )
  await expect(rewind.rewindSession('chat', 'a')).rejects.toThrow('Busy')
  expect(session.messages).toHaveLength(1)
})
