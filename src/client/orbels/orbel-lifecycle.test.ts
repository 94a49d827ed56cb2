import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '@/api/http/answered-fetch'
import { newChatSession } from '../sessions/new-session'
import { orbelLifecycleMembers } from './orbel-lifecycle'

afterEach(() => vi.unstubAllGlobals())

test('the home chat of an orbel is archived and deleted with it', async () => {
  const home = newChatSession({ id: 'home', cloudChat: true, serverSessionId: 's1' })
  const removeChat = vi.fn()
  const members = orbelLifecycleMembers({
    accountEpoch: 0,
    _persistSessions: () => true,
    _removeLocalCloudSession: removeChat,
    _requireCloudAuth: () => TEST_AUTH,
    _sessions: new Map([['home', home]]),
  } as unknown as Parameters<typeof orbelLifecycleMembers>[0])

  // An orbel that cannot be read any more may still be told goodbye.
  answerFetch([404, {}], [200, { homeSessionId: 's1' }], [404, {}], [200, { homeSessionId: 's1' }])
  await members.archiveCloudOrbel('ada')
  expect(home.archivedAt).not.toBeNull()
  await members.deleteCloudOrbel('ada')
  expect(removeChat).toHaveBeenCalledWith('home', { notify: false })
})
