import { afterEach, expect, it, vi } from 'vitest'
import { answerFetch } from '@/api/http/fetch.stub'
import { newChatSession } from '../chats/new-session'
import { openTestOwners } from '../test-owners'
import { CloudDeletions } from './cloud-deletions'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('tells the server later of a chat that was deleted offline', async () => {
  const chat = newChatSession({ cloudChat: true, serverSessionId: 's1' })
  const { account, chats } = await openTestOwners(chat)
  const deletions = new CloudDeletions(account, chats)
  const offline = new TypeError('Failed to fetch')
  const sent = answerFetch(offline, [500, {}], [401, { code: 'AUTH_EXPIRED' }], [200, {}])

  await deletions.delete(chat)
  await deletions.finish()
  expect(deletions.waitingIds()).toEqual(['s1'])
  // As when the app had ended before the chat was gone from the device.
  expect(chats.all()).toEqual([])
  // As when the user must sign in anew first.
  await deletions.finish()
  expect(deletions.waitingIds()).toEqual(['s1'])

  await deletions.finish()
  await deletions.finish()
  expect(sent.map(({ method }) => method)).toEqual(Array(4).fill('DELETE'))
  expect(deletions.waitingIds()).toEqual([])
})
