import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch } from '@/api/http/fetch.stub'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import { SIGNED_OUT } from '../account/auth-records'
import { openTestOwners } from '../test-owners'
import { OrbelRoster } from './orbel-roster'

afterEach(() => vi.unstubAllGlobals())

const appearance = { locale: () => 'en' as const }
const orbel = (id: string, change = {}) =>
  ({
    id,
    name: id,
    homeSessionId: `home-${id}`,
    status: 'active',
    createdAt: '2026',
    ...change,
  }) as CloudOrbelRecord
const listing = (...orbels: object[]) => [200, { orbels }] as [number, object]
const noButler: [number] = [404]

test('orbels are there at once, then as the server has them, for each account its own', async () => {
  const { account } = await openTestOwners()
  const roster = new OrbelRoster(account, appearance)
  const names = () => roster.store.get().orbels.map(({ name }) => name)
  expect(roster.store.get().loaded).toBe(false)
  answerFetch(listing(orbel('Ada')), noButler)
  await Promise.all([roster.load(), roster.load()])
  expect(names()).toEqual(['Ada'])

  const told = vi.fn()
  roster.store.subscribe(told)
  answerFetch(listing(orbel('Ada')), noButler)
  await roster.load()
  expect(told).not.toHaveBeenCalled()

  const { state } = account
  account.replace(SIGNED_OUT)
  expect(roster.store.get()).toMatchObject({ orbels: [], loaded: false })
  account.replace(state)
  expect(roster.store.get()).toMatchObject({ orbels: [{ name: 'Ada' }], loaded: true })
})

test('a list from before a change does not take the change back', async () => {
  const { account } = await openTestOwners()
  const roster = new OrbelRoster(account, appearance)
  roster.add(orbel('Ada'))
  const old = [listing(orbel('Ada')), noButler] as const
  const sent = answerFetch(...old, listing(orbel('Ada', { name: 'Lovelace' })), noButler)
  const loading = roster.load()
  roster.take(orbel('Ada', { name: 'Lovelace' }))
  await loading
  expect(sent).toHaveLength(4)
  expect(roster.store.get().orbels).toMatchObject([{ name: 'Lovelace' }])
  roster.add(orbel('Ada'))
  expect(roster.store.get().orbels).toHaveLength(1)
  roster.remove('Ada')
  expect(roster.store.get().orbels).toEqual([])
})

test('an account that signs in while the list of another is under way gets its own', async () => {
  const { account } = await openTestOwners()
  const roster = new OrbelRoster(account, appearance)
  answerFetch(listing(orbel('Ada')), noButler, listing(orbel('Bob')), noButler)
  const leaving = roster.load()
  account.replace({ ...account.state, user: { ...account.state.user!, id: 'u2' } })
  account.beginEpoch()
  await Promise.all([leaving, roster.load()])
  expect(roster.store.get()).toMatchObject({ orbels: [{ name: 'Bob' }], loaded: true })
})

test('only who has nothing to show learns why nothing came', async () => {
  const { account } = await openTestOwners()
  const roster = new OrbelRoster(account, appearance)
  answerFetch(new TypeError('offline'), new TypeError('offline'))
  await roster.load()
  expect(roster.store.get()).toMatchObject({ loaded: true, error: expect.any(Error) })
  roster.add(orbel('Ada'))
  await roster.load()
  expect(roster.store.get()).toMatchObject({ orbels: [{ id: 'Ada' }], error: null })
})
