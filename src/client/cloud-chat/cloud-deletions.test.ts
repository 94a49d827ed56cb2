/*
 * Drives CloudDeletions with scripted fetch answers to pin down when a deletion keeps waiting and
 * when it is dropped. Requests use up the answers in order, so a script has to follow the exact
 * sequence of reads and DELETE calls that `delete` and `finish` make.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { answerFetch } from '@/api/http/fetch.stub'
import { newChatSession } from '../chats/new-session'
import { openTestOwners } from '../test-owners'
import { CloudDeletions } from './cloud-deletions'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

async function hold() {
  const chat = newChatSession({ cloudChat: true, serverSessionId: 's1' })
  const { account, chats } = await openTestOwners(chat)
  return { chat, chats, deletions: new CloudDeletions(account, chats) }
}

const offline = new TypeError('Failed to fetch')
const loaded = (...messages: object[]): [number, object] => [200, { id: 's1', messages }]

it('tells the server later of a chat that was deleted offline', async () => {
  const { chat, chats, deletions } = await hold()
  const expired = { code: 'AUTH_EXPIRED' }
  const lost = [offline, offline] as const
  // The first offline answer meets the DELETE of `delete`, the second the read of the first
  // `finish`. Each pair after that is one `finish`: a read that finds no messages, then a DELETE
  // answered with 500, 401 or 200.
  const sent = answerFetch(...lost, loaded(), [500, {}], loaded(), [401, expired], loaded(), [200])

  await deletions.delete(chat)
  // As long as it is not known what was written there since, it waits.
  await deletions.finish()
  expect(chats.all()).toHaveLength(1)
  await deletions.finish()
  // As when the app had ended before the chat was gone from the device.
  expect(chats.all()).toEqual([])
  // As when the user must sign in anew first.
  await deletions.finish()
  expect(deletions.waitingIds()).toEqual(['s1'])

  await deletions.finish()
  await deletions.finish()
  const deleted = sent.filter(({ method }) => method === 'DELETE')
  // The offline try, the 500, the 401 and the 200; the last `finish` finds nothing waiting and
  // sends nothing.
  expect(deleted).toHaveLength(4)
  expect(deletions.waitingIds()).toEqual([])
})

it.each([
  ['the user has written since', 'user', 60_000, false],
  ['only the agent has written since', 'assistant', 60_000, true],
  ['the user had written before', 'user', -60_000, true],
])('of a chat in which %s, a late deletion goes by that', async (_, role, after, isDeleted) => {
  const { chat, deletions } = await hold()
  const createdAt = new Date(Date.now() + after).toISOString()
  const message = { id: 'm', role, content: 'Hi', createdAt }
  const sent = answerFetch(offline, loaded(message), [200, {}])
  await deletions.delete(chat)
  await deletions.finish()
  // The offline DELETE counts as one, so 2 means that `finish` sent another.
  expect(sent.filter(({ method }) => method === 'DELETE')).toHaveLength(isDeleted ? 2 : 1)
  expect(deletions.waitingIds()).toEqual([])
})
