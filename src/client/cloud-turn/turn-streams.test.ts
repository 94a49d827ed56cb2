import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatSession } from '@/foundation/records/chat-records'
import { newChatSession } from '../chats/new-session'
import type { CloudRefreshOutcome } from '../cloud-chat/chat-sync'
import { openTestOwners, type TestOwners } from '../test-owners'
import { TurnStreams } from './turn-streams'

let owners: TestOwners
let chat: ChatSession
const refresh = vi.fn<() => Promise<CloudRefreshOutcome>>()
const fetchStub = vi.fn<(url: string, options: RequestInit) => Promise<Response>>()

beforeEach(async () => {
  chat = newChatSession({ cloudChat: true, serverSessionId: 's1' })
  owners = await openTestOwners(chat)
  vi.useFakeTimers({ now: 0 })
  vi.stubGlobal('fetch', fetchStub)
  const receive = () => {
    throw new Error('not expected')
  }
  new TurnStreams({ ...owners, sync: { refresh }, receive })
})
afterEach(() => {
  vi.resetAllMocks()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

/** What a message sent, or a look at the server, says of the chat. */
function follow(lastSeq = 0): void {
  owners.turns.enterCloud(chat.id)
  const turn = { turnId: 'turn', streamId: 'stream', assistantMessageId: 'reply', lastSeq }
  owners.chats.change(chat, { activeCloudTurn: turn })
}
const leave = () => owners.chats.change(chat, { activeCloudTurn: undefined })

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

  leave()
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

  leave()
  await vi.advanceTimersByTimeAsync(600_000)
  expect(replacedAt).toHaveLength(3)
})

const openStreams = () =>
  fetchStub.mock.calls.flatMap(([url, { signal }]) =>
    signal?.aborted ? [] : new URL(url).searchParams.get('after_seq'),
  )

test('a chat has one open stream, from the last event that its record holds', () => {
  fetchStub.mockReturnValue(new Promise(() => {}))
  follow()
  follow()
  owners.chats.change(chat, { title: 'Trip' })
  expect(fetchStub).toHaveBeenCalledTimes(1)
  follow(7)
  expect(openStreams()).toEqual(['7'])
  leave()
  expect(openStreams()).toEqual([])
  follow()
  owners.chats.remove(chat.id)
  expect(openStreams()).toEqual([])
})

test('what the last run followed is followed only once the server was asked', () => {
  fetchStub.mockReturnValue(new Promise(() => {}))
  const turn = { turnId: 'turn', streamId: 'stream', assistantMessageId: 'reply', lastSeq: 3 }
  owners.chats.change(chat, { activeCloudTurn: turn })
  expect(fetchStub).not.toHaveBeenCalled()
  follow(3)
  expect(openStreams()).toEqual(['3'])
})
