import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '@/api/http/answered-fetch'
import { newChatSession } from '../chats/new-session'
import { openTestBook } from '../chats/test-book'
import { orbelLifecycleMembers } from './orbel-lifecycle'

afterEach(() => vi.unstubAllGlobals())

test('the home chat of an orbel is archived and deleted with it', async () => {
  const home = newChatSession({ id: 'home', cloudChat: true, serverSessionId: 's1' })
  const chats = await openTestBook(home)
  const account = { epoch: 0, requireCloudAuth: () => TEST_AUTH }
  const left: string[] = []
  const unused = () => Promise.reject(new Error('not asked for'))
  const homes = { openCloudOrbelHome: unused, peekCloudOrbelHomeSync: () => null }
  const members = orbelLifecycleMembers(
    account,
    chats,
    { locale: () => 'en' },
    { add: () => {}, remove: (id) => left.push(id), takeButler: () => {} },
    homes,
  )

  // An orbel that cannot be read any more may still be told goodbye.
  answerFetch([404, {}], [200, { homeSessionId: 's1' }], [404, {}], [200, { homeSessionId: 's1' }])
  await members.archiveCloudOrbel('ada')
  expect(home.archivedAt).not.toBeNull()
  await members.deleteCloudOrbel('ada')
  expect(chats.all()).toEqual([])
  expect(left).toEqual(['ada', 'ada'])
})
