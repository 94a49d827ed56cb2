import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { answerFetch, answerNothing, TEST_AUTH } from '../http/fetch.stub'
import { fetchCloudButler, postEnsureCloudButler } from './cloud-butler'
import { postCloudOrbelNap } from './cloud-orbel-mind'
import {
  fetchAllCloudOrbels,
  fetchCloudOrbel,
  fetchCloudOrbelCatalog,
  fetchCloudOrbelPage,
  patchCloudOrbel,
  postCloudOrbel,
} from './cloud-orbels'
import { patchCloudTimer, removeCloudTimer } from './cloud-timers'

afterEach(() => vi.unstubAllGlobals())

const orbel = (id: string) => ({ id, name: id, homeSessionId: `home-${id}` })
const ids = (orbels: { id: string }[]) => orbels.map(({ id }) => id)

test('a list without page numbers is whole, however long', async () => {
  const orbels = Array.from({ length: 200 }, (_, i) => orbel(`o${i}`))
  const sent = answerFetch([200, { orbels }])
  const page = await fetchCloudOrbelPage(TEST_AUTH, { page: 0, pageSize: 500, locale: 'zh' })
  expect(page).toMatchObject({ page: 1, pageSize: 200, totalCount: 200, complete: true })
  expect(sent[0]!.path).toBe('/api/client/orbels?page=1&pageSize=100&locale=zh')
})

test('asks for all pages at the size that the server chose', async () => {
  const page = (number: number, id: string) => ({
    page: number,
    pageSize: 40,
    totalPages: 3,
    orbels: [orbel(id)],
  })
  const sent = answerFetch([200, page(1, 'a')], [200, page(2, 'b')], [200, page(3, 'c')])
  expect(ids(await fetchAllCloudOrbels(TEST_AUTH))).toEqual(['a', 'b', 'c'])
  expect(sent.map(({ path }) => path.split('?')[1])).toEqual([
    'page=1&pageSize=50',
    'page=2&pageSize=40',
    'page=3&pageSize=40',
  ])
})

test.each([
  ['goes on with empty pages', (page: number) => (page > 1 ? [] : [orbel('a')]), 2],
  ['never ends', (page: number) => [orbel(`o${page}`)], 40],
])(
  'a server that names too many pages and %s is not asked for all of them',
  async (_, on, asked) => {
    const answerPage = vi.fn(async (url: string) => {
      const page = Number(new URL(url).searchParams.get('page'))
      return Response.json({ page, totalPages: 1e9, orbels: on(page) })
    })
    vi.stubGlobal('fetch', answerPage)
    expect(await fetchAllCloudOrbels(TEST_AUTH)).toHaveLength(asked === 2 ? 1 : asked)
    expect(answerPage).toHaveBeenCalledTimes(asked)
  },
)

test('one broken entry is reported and hides no other', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const archived = { ...orbel('old'), status: 'archived' }
  answerFetch([200, { orbels: [orbel('a'), { id: 'b' }, archived] }])
  expect(ids(await fetchAllCloudOrbels(TEST_AUTH))).toEqual(['a'])
  expect(warn).toHaveBeenCalledWith('[cloud-orbel] skipping invalid list entry:', 'missing name')
})

test('a record that is none is an error, and so is an orbel without a home', async () => {
  answerFetch(
    [200, { id: 'a', name: 'a' }],
    [200, { orbel: { ...orbel('a'), homeSessionId: '', status: 'archived' } }],
  )
  await expect(fetchCloudOrbel(TEST_AUTH, 'a')).rejects.toMatchObject({
    name: 'CloudOrbelApiError',
    status: 0,
    message: 'Invalid cloud Orbel payload (get: missing homeSessionId)',
  })
  const input = { name: 'a', avatarId: 'nova', soul: 'Kind' }
  await expect(postCloudOrbel(TEST_AUTH, input)).rejects.toThrow('missing homeSessionId')
})

test('a missing butler is not an error until it should be made', async () => {
  answerFetch([404], [200, { orbel: null }], [200, { orbel: null }], [429])
  expect(await fetchCloudButler(TEST_AUTH)).toBeNull()
  expect(await fetchCloudButler(TEST_AUTH)).toBeNull()
  const ensure = () => postEnsureCloudButler(TEST_AUTH)
  await expect(ensure()).rejects.toThrow('Invalid cloud Butler ensure response')
  await expect(ensure()).rejects.toMatchObject({
    message: 'Cloud Butler daily turn limit reached',
    status: 429,
    code: 'BUTLER_DAILY_LIMIT',
  })
})

test('the butler lives in the home that the answer names', async () => {
  const quota = { used: 2.5, limit: 30, dayKey: '2027-01-08' }
  answerFetch([200, { orbel: orbel('b'), homeSessionId: 'h2', quota }])
  expect(await fetchCloudButler(TEST_AUTH, { locale: 'en' })).toMatchObject({
    orbel: { kind: 'butler', builtinKey: 'cloud_butler', homeSessionId: 'h2' },
    homeSessionId: 'h2',
    quota: { used: 2, limit: 30, day: '2027-01-08' },
  })
})

test('naps know two languages', async () => {
  const sent = answerFetch([200, { started: false, reason: 'busy' }])
  const start = await postCloudOrbelNap(TEST_AUTH, 'a/b', { force: true, locale: 'fr' })
  expect(start).toEqual({ started: false, reason: 'busy' })
  expect(sent[0]).toMatchObject({
    path: '/api/client/orbels/a%2Fb/nap',
    body: { force: true, locale: 'zh' },
  })
})

test('a changed timer has to come back, a deleted one need not', async () => {
  answerFetch([200, {}], [204], [200, { cancelled: false }])
  await expect(patchCloudTimer(TEST_AUTH, 'o', 't', true)).rejects.toThrow(
    'Invalid timer response.',
  )
  expect(await removeCloudTimer(TEST_AUTH, 'o', 't')).toEqual({ cancelled: true })
  expect(await removeCloudTimer(TEST_AUTH, 'o', 't')).toEqual({ cancelled: false })
})

test('nobody waits for ever for the answer to a change', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  answerNothing()
  const change = expect(patchCloudOrbel(TEST_AUTH, 'o', { name: 'Ada' })).rejects.toThrow(
    'timed out',
  )
  await vi.advanceTimersByTimeAsync(60_000)
  await change
})

test('what a new orbel can be made of may take 20 seconds to come', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const label = { en: 'One' }
  const catalog = {
    avatars: [{ id: 'kai', label }],
    soulTemplates: [{ id: 'calm', label, body: label }],
    styleDimensions: [{ id: 'humor', left: label, right: label }],
  }
  vi.stubGlobal(
    'fetch',
    (_: string, { signal }: RequestInit) =>
      new Promise((resolve, reject) => {
        signal?.addEventListener('abort', () => reject(signal.reason))
        setTimeout(() => resolve(Response.json(catalog)), 20_000)
      }),
  )
  const answer = fetchCloudOrbelCatalog(TEST_AUTH)
  await vi.advanceTimersByTimeAsync(20_000)
  expect(await answer).toMatchObject({ avatars: [{ id: 'kai' }] })
})
