import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '@/api/http/fetch.stub'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import { createStore } from '@/foundation/state/store'
import { newChatSession } from '../chats/new-session'
import type { SessionDetail } from '../chats/session-records'
import { openTestBook } from '../chats/test-book'
import { orbelLifecycleMembers } from './orbel-lifecycle'
import type { ListedOrbels } from './orbel-roster'

afterEach(() => vi.unstubAllGlobals())

/** `left` are the orbels that the roster was told to forget. */
async function withHome() {
  const home = newChatSession({ id: 'home', cloudChat: true, serverSessionId: 's1' })
  const chats = await openTestBook(home)
  const account = { epoch: 0, requireCloudAuth: () => TEST_AUTH }
  const left: string[] = []
  const homes = {
    openCloudOrbelHome: async (id: string) => ({ id }) as SessionDetail,
    peekCloudOrbelHomeSync: () => null,
  }
  const roster = {
    store: createStore<ListedOrbels>({ orbels: [], butler: null, loaded: true, error: null }),
    add: () => {},
    remove: (id: string) => left.push(id),
    takeButler: () => {},
  }
  const members = orbelLifecycleMembers(account, chats, { locale: () => 'en' }, roster, homes)
  return { members, chats, home, left, roster }
}

test('the home chat of an orbel is archived and deleted with it', async () => {
  const { members, chats, home, left } = await withHome()

  // An orbel that cannot be read any more may still be told goodbye.
  answerFetch([404, {}], [200, { homeSessionId: 's1' }], [404, {}], [200, { homeSessionId: 's1' }])
  await members.archiveCloudOrbel('ada')
  expect(home.archivedAt).not.toBeNull()
  await members.deleteCloudOrbel('ada')
  expect(chats.all()).toEqual([])
  expect(left).toEqual(['ada', 'ada'])
})

test('the home chat of an orbel is renamed with it, wherever that was', async () => {
  const { home, roster } = await withHome()
  const ada = { id: 'ada', name: 'Ada', homeSessionId: 's1' } as CloudOrbelRecord
  roster.store.set({ orbels: [ada] })
  expect(home.title).toBe('Ada')
})

test('an orbel whose making went unanswered is not made twice', async () => {
  const { members } = await withHome()
  const theo = { name: 'Theo', avatarId: 'kai', soul: 'Be calm.' }
  const made = { ...theo, id: 'theo', homeSessionId: 'h1' }
  const broken = new TypeError('Failed to fetch')
  answerFetch(broken)
  await expect(members.createCloudOrbel(theo)).rejects.toThrow()
  answerFetch([200, { orbels: [made] }])
  expect(await members.createCloudOrbel(theo)).toMatchObject({ session: { id: 'h1' } })

  // One that never arrived is asked for again, and so is another one.
  answerFetch(broken, [200, { orbels: [] }], [200, { orbel: { ...made, homeSessionId: 'h2' } }])
  await expect(members.createCloudOrbel(theo)).rejects.toThrow()
  expect(await members.createCloudOrbel(theo)).toMatchObject({ session: { id: 'h2' } })
  answerFetch(broken, [200, { orbel: { ...made, homeSessionId: 'h3' } }])
  await expect(members.createCloudOrbel(theo)).rejects.toThrow()
  const changed = { ...theo, soul: 'Be loud.' }
  expect(await members.createCloudOrbel(changed)).toMatchObject({ session: { id: 'h3' } })
})
