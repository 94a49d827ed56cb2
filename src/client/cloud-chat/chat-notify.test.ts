import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newChatSession } from '../chats/new-session'
import { openTestOwners, type TestOwners } from '../test-owners'
import { ChatNews } from './chat-notify'

let owners: TestOwners
let news: ChatNews
const listChats = vi.fn(async () => true)
const keepFresh = vi.fn(listChats)
const remind = vi.fn()

beforeEach(async () => {
  const cloudTranscript = { revision: 4, firstOrdinal: 0, hasOlder: false, rowFormat: 2 } as const
  owners = await openTestOwners(
    newChatSession({ id: 'cloud', cloudChat: true, serverSessionId: 'on-server', cloudTranscript }),
    newChatSession({ id: 'local' }),
  )
  vi.useFakeTimers()
  const registry = { ensureFresh: listChats, keepFresh }
  news = new ChatNews({
    ...owners,
    registry,
    onUpdate: remind,
    onReady: () => {},
    onAuthRejected: () => {},
  })
})
afterEach(() => {
  vi.clearAllMocks()
  vi.useRealTimers()
})

const notice = (sessionId: string, revision: number) =>
  news.receive({ type: 'session.updated', sessionId, revision, reason: 'timer-fire', at: '' })

test('news of the chat on screen costs one poll, and a burst during it one more', async () => {
  const { poll } = owners.sync
  news.focus('cloud')
  notice('on-server', 4)
  expect(poll).not.toHaveBeenCalled()
  for (const revision of [5, 6, 7, 8]) notice('on-server', revision)
  await vi.advanceTimersByTimeAsync(0)
  expect(poll).toHaveBeenCalledTimes(2)
})

test('who lists a chat hears at once that something has happened in it', () => {
  const hear = vi.fn()
  owners.chats.onChange(hear)
  notice('on-server', 4)
  expect(hear).toHaveBeenCalledWith(expect.objectContaining({ chat: owners.chats.get('cloud') }))
})

test('news of other chats costs one listing after 2 seconds', async () => {
  for (const id of ['on-server', 'unknown', 'unknown']) notice(id, 9)
  await vi.advanceTimersByTimeAsync(1999)
  expect(listChats).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(listChats).toHaveBeenCalledTimes(1)
  expect(owners.sync.poll).not.toHaveBeenCalled()
  expect(remind).toHaveBeenCalledTimes(3)
})

test('the chats are listed every 15 seconds while a cloud chat is on screen and rests', async () => {
  const release = vi.spyOn(owners.memory, 'release')
  news.focus('cloud')
  await vi.advanceTimersByTimeAsync(30_000)
  expect(listChats).toHaveBeenCalledTimes(3)
  owners.turns.enterCloud('cloud')
  await vi.advanceTimersByTimeAsync(15_000)
  news.focus('local')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(listChats).toHaveBeenCalledTimes(3)
  news.focus(null)
  expect(release).toHaveBeenCalledWith('unfocus')
})

test('while a long list rests, the chat on screen is asked for alone', async () => {
  news.focus('cloud')
  await vi.advanceTimersByTimeAsync(15_000)
  expect(owners.sync.poll).not.toHaveBeenCalled()
  keepFresh.mockResolvedValueOnce(false)
  await vi.advanceTimersByTimeAsync(15_000)
  expect(owners.sync.poll).toHaveBeenCalledExactlyOnceWith('cloud')
})
