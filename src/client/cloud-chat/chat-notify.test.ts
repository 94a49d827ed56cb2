import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { chatNotifyMembers } from './chat-notify'

type Client = Parameters<typeof chatNotifyMembers>[0]

let client: Client
let members: ReturnType<typeof chatNotifyMembers>
const poll = vi.fn<Client['pollCloudSession']>()
const listChats = vi.fn(async () => {})

beforeEach(() => {
  vi.useFakeTimers()
  const chat = (id: string, cloudChat: boolean) => [
    id,
    { id, cloudChat, serverSessionId: `server-${id}`, cloudTranscript: { revision: 4 } },
  ]
  client = {
    pollCloudSession: poll.mockResolvedValue(null),
    releaseMemoryPressure: vi.fn(),
    _activeTurnSessionIds: new Set(),
    _chatNotifyPending: new Set(),
    _chatNotifyRegistryTimer: null,
    _chatNotifySyncing: new Set(),
    _ensureCloudRegistryFresh: listChats,
    _focusedRegistryPollTimer: null,
    _sessions: new Map([chat('cloud', true), chat('local', false)] as never),
    _showReminder: vi.fn(),
    _touchCloudTranscriptLru: vi.fn(),
    _touchLocalTranscriptLru: vi.fn(),
  } as unknown as Client
  members = chatNotifyMembers(client)
})
afterEach(() => {
  vi.clearAllMocks()
  vi.useRealTimers()
})

const notice = (sessionId: string, revision: number) =>
  members._onChatNotifySessionUpdated({
    type: 'session.updated',
    sessionId,
    revision,
    reason: 'timer-fire',
    at: '',
  })

test('news of the chat on screen costs one poll, and a burst during it one more', async () => {
  members.setFocusedCloudSessionId('cloud')
  notice('server-cloud', 4)
  expect(poll).not.toHaveBeenCalled()
  for (const revision of [5, 6, 7, 8]) notice('server-cloud', revision)
  await vi.advanceTimersByTimeAsync(0)
  expect(poll).toHaveBeenCalledTimes(2)
})

test('news of other chats costs one listing after 2 seconds', async () => {
  for (const id of ['server-cloud', 'unknown', 'unknown']) notice(id, 9)
  await vi.advanceTimersByTimeAsync(1999)
  expect(listChats).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(listChats).toHaveBeenCalledTimes(1)
  expect(poll).not.toHaveBeenCalled()
  expect(client._showReminder).toHaveBeenCalledTimes(3)
})

test('the chats are listed every 15 seconds while a cloud chat is on screen and rests', async () => {
  members.setFocusedCloudSessionId('cloud')
  await vi.advanceTimersByTimeAsync(30_000)
  expect(listChats).toHaveBeenCalledTimes(3)
  client._activeTurnSessionIds.add('cloud')
  await vi.advanceTimersByTimeAsync(15_000)
  members.setFocusedCloudSessionId('local')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(listChats).toHaveBeenCalledTimes(3)
  members.setFocusedCloudSessionId(null)
  expect(client.releaseMemoryPressure).toHaveBeenCalledWith('unfocus')
})
