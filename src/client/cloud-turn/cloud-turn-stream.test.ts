import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { CloudRefreshOutcome } from '../cloud-chat/cloud-session-sync'
import { cloudTurnStreamMembers } from './cloud-turn-stream'

type Client = Parameters<typeof cloudTurnStreamMembers>[0]

let client: Client
let members: ReturnType<typeof cloudTurnStreamMembers>
const refresh = vi.fn<() => Promise<CloudRefreshOutcome>>()
const fetchStub = vi.fn<(url: string, options: RequestInit) => Promise<Response>>()

beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.stubGlobal('fetch', fetchStub)
  const activeIds = new Set<string>()
  client = {
    _activeTurnSessionIds: activeIds,
    _cloudTurnGoneAt: new Map(),
    _cloudTurnRecoverTimers: new Map(),
    _cloudTurnUnsubscribers: new Map(),
    _enterCloudTurn: (id: string) => activeIds.add(id),
    _getCloudAuth: () => ({ webUrl: 'http://server', accessToken: 'a', deviceId: 'd' }),
    _persistSessions: () => true,
    _refreshCloudSession: refresh,
    _sessions: new Map([['chat', { id: 'chat', messages: [] } as unknown as ChatSession]]),
  } as unknown as Client
  members = cloudTurnStreamMembers(client)
})
afterEach(() => {
  vi.resetAllMocks()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

const follow = () => members._subscribeCloudTurn('chat', 'turn', 'stream', 'reply', 0)

test('a server that cannot be reached is asked again after 2, 5, 10 and then every 30 seconds', async () => {
  const askedAt: number[] = []
  refresh.mockImplementation(async () => {
    askedAt.push(Date.now() / 1000)
    return 'network'
  })
  fetchStub.mockRejectedValue(new TypeError('Failed to fetch'))
  follow()
  await vi.advanceTimersByTimeAsync(110_000)
  expect(askedAt).toEqual([0, 2, 7, 17, 47, 77, 107])

  members._stopCloudTurnSubscription('chat')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(askedAt).toHaveLength(7)
})

test('where only streams fail, the chat is looked at every 2 seconds', async () => {
  fetchStub.mockResolvedValue(new Response(null, { status: 502 }))
  refresh.mockImplementation(async () => {
    follow()
    return 'ok'
  })
  follow()
  await vi.advanceTimersByTimeAsync(9000)
  expect(refresh).toHaveBeenCalledTimes(5)
})

test('a stream that brings nothing is replaced, ever more patiently', async () => {
  const replacedAt: number[] = []
  fetchStub.mockReturnValue(new Promise(() => {}))
  refresh.mockImplementation(async () => {
    replacedAt.push(Date.now() / 1000)
    follow()
    return 'ok'
  })
  follow()
  await vi.advanceTimersByTimeAsync(150_000)
  expect(replacedAt).toEqual([20, 60, 140])

  members._stopCloudTurnSubscription('chat')
  await vi.advanceTimersByTimeAsync(600_000)
  expect(replacedAt).toHaveLength(3)
})

test('a chat has one open stream', () => {
  fetchStub.mockReturnValue(new Promise(() => {}))
  follow()
  follow()
  expect(fetchStub.mock.calls.map(([, { signal }]) => signal?.aborted)).toEqual([true, false])
})

test('a stream is given up once polls have missed its turn for 8 seconds', async () => {
  fetchStub.mockReturnValue(new Promise(() => {}))
  refresh.mockResolvedValue('ok')
  follow()
  const refreshesAfterPoll = [0, 5, 7.9, 8].map((seconds) => {
    vi.setSystemTime(seconds * 1000)
    members._reconcileCloudTurnStream('chat', undefined)
    return refresh.mock.calls.length
  })
  expect(refreshesAfterPoll).toEqual([0, 0, 0, 1])

  members._reconcileCloudTurnStream('chat', 'turn')
  vi.setSystemTime(60_000)
  members._reconcileCloudTurnStream('chat', 'another turn')
  expect(refresh).toHaveBeenCalledTimes(1)
})
