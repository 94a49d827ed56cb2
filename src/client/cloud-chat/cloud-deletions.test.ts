import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '@/api/http/answered-fetch'
import type { ChatSession } from '@/foundation/records/chat-records'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import { chatsToDelete } from './chats-to-delete'
import { cloudDeletionMembers } from './cloud-deletions'

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(console, 'info').mockReturnValue()
  stubLocalStorage()
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('tells the server later of a chat that was deleted offline', async () => {
  const session = { id: 'local', cloudChat: true, serverSessionId: 's1' } as ChatSession
  const sessions = new Map([['local', session]])
  const members = cloudDeletionMembers({
    accountEpoch: 1,
    _getCloudAuth: () => TEST_AUTH,
    _removeLocalCloudSession: (id: string) => sessions.delete(id),
    _resolveCloudServerSessionId: () => 's1',
    _sessions: sessions,
  } as unknown as Parameters<typeof cloudDeletionMembers>[0])
  const offline = new TypeError('Failed to fetch')
  const sent = answerFetch(offline, [500, {}], [200, {}])

  await members._deleteCloudSessionOnServer('local', session)
  await members._finishCloudDeletions()
  expect(chatsToDelete().ids()).toEqual(['s1'])
  // As when the app had ended before the chat was gone from the device.
  expect(sessions.size).toBe(0)

  await members._finishCloudDeletions()
  await members._finishCloudDeletions()
  expect(sent.map(({ method }) => method)).toEqual(['DELETE', 'DELETE', 'DELETE'])
  expect(chatsToDelete().ids()).toEqual([])
})
