/*
 * Checks which failures let a stored copy stand in, and in what order copies and network answers
 * arrive. Each test gets an empty memory cache that reads its owner and its clock from `user` and
 * `now`, so setting a variable signs in somebody else or ages a copy. Delays run on fake timers,
 * and advancing those does not move `now`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { MiniprogClientError } from '../service/client-error'
import {
  cacheFirst,
  cacheThenNetwork,
  isTransientNetworkError,
  type OfflineStore,
  RequestTimeoutError,
  withTimeout,
} from './cached-fetch'
import { createMemoryCache } from './offline-cache'

const noNetwork = new MiniprogClientError('Failed to fetch', { code: 'NETWORK_ERROR', status: 0 })
/**
 * The service did answer here, only negatively, so no copy may hide it.
 */
const notFound = new MiniprogClientError('Gone', { code: 'NOT_FOUND', status: 404 })

let now = 0
let user = 'ann'
let store: OfflineStore

beforeEach(() => {
  vi.useFakeTimers()
  now = 1000
  user = 'ann'
  store = createMemoryCache(
    () => user,
    () => now,
  )
})
afterEach(() => vi.useRealTimers())

const keptValue = async (key: string) => (await store.get(key))?.value

// Of the two server errors only 503 counts as a missing answer. A plain Error with the text of a
// network failure does not count, as class, code and status decide and not the message.
test.each([
  [noNetwork, true],
  [new RequestTimeoutError(), true],
  [new MiniprogClientError('', { status: 503 }), true],
  [new MiniprogClientError('', { status: 500 }), false],
  [notFound, false],
  [new Error('Failed to fetch'), false],
])('a copy stands in for %s: %s', (error, transient) => {
  expect(isTransientNetworkError(error)).toBe(transient)
})

test('the copy comes first and the network after it; a missing answer leaves the copy alone', async () => {
  await store.put('list', 'old', user)
  const emit = vi.fn()
  await cacheThenNetwork(store, 'list', async () => 'new', emit)
  expect(emit.mock.calls.map(([{ value, source }]) => [value, source])).toEqual([
    ['old', 'cache'],
    ['new', 'network'],
  ])

  // The first call has already replaced 'old', so the copy that now stands in is 'new', saved at
  // 1000.
  const copy = { value: 'new', source: 'cache', cachedAt: 1000 }
  const offline = async () => Promise.reject(noNetwork)
  expect(await cacheThenNetwork(store, 'list', offline, emit)).toEqual(copy)
  // An undefined answer is treated as a network failure, so the copy is returned and not
  // overwritten.
  expect(await cacheThenNetwork(store, 'list', async () => undefined, emit)).toEqual(copy)
  const refused = async () => Promise.reject(notFound)
  await expect(cacheThenNetwork(store, 'list', refused, emit)).rejects.toBe(notFound)
  expect(await keptValue('list')).toBe('new')
})

test('a fresh copy answers at once, and the network refreshes it', async () => {
  await store.put('page', 'old', user)
  const onRefresh = vi.fn()
  const options = { freshMs: 500, timeoutMs: 4000, onRefresh, now: () => now }
  // The copy is now 499 ms old, just under the limit of 500; at 500 it would no longer be fresh.
  now += 499
  const answer = await cacheFirst(store, 'page', async () => 'new', options)
  // A fresh copy passes for the network's answer, so its source is 'network' although the value is
  // the old one.
  expect(answer).toEqual({ value: 'old', source: 'network' })
  await expect.poll(() => onRefresh).toHaveBeenCalledWith('new')
  expect(await keptValue('page')).toBe('new')
})

test('an old copy stands in for a slow network, and one that is not accepted never does', async () => {
  await store.put('page', 'old', user)
  const slowly = () => new Promise<string>((resolve) => setTimeout(() => resolve('late'), 9000))
  const onRefresh = vi.fn()
  const options = { timeoutMs: 4000, onRefresh }
  const asked = cacheFirst(store, 'page', slowly, options)
  await vi.advanceTimersByTimeAsync(4000)
  expect(await asked).toMatchObject({ value: 'old', source: 'cache' })
  // The limit ended the waiting at 4,000 ms but not the request, which brings its value at 9,000
  // and hands it to `onRefresh`.
  await vi.advanceTimersByTimeAsync(5000)
  expect(onRefresh).toHaveBeenCalledWith('late')

  // A copy that is turned down counts as none, and without a copy the time limit does not apply:
  // the call waits the full 9,000 ms.
  const picky = cacheFirst(store, 'page', slowly, { ...options, accept: () => false })
  await vi.advanceTimersByTimeAsync(9000)
  expect(await picky).toEqual({ value: 'late', source: 'network' })
})

test("what comes for one user after another has signed in is nobody's", async () => {
  await store.put('tasks', "Ann's old", user)
  let answer = (_: string) => {}
  const emit = vi.fn()
  const asked = cacheThenNetwork(
    store,
    'tasks',
    () => new Promise<string>((resolve) => (answer = resolve)),
    emit,
  )
  // Lets the read of the cache finish, so that the fetch has begun and `answer` is the real
  // resolver. Called earlier it would do nothing, and `asked` would never settle.
  await vi.advanceTimersByTimeAsync(0)
  user = 'bob'
  answer("Ann's new")
  await asked
  // The one call was Ann's old copy, shown before the change of user. Her new value is neither
  // emitted nor found under Bob.
  expect(emit).toHaveBeenCalledTimes(1)
  expect(await keptValue('tasks')).toBeUndefined()
})

test('no time limit is no limit', async () => {
  const late = new Promise((resolve) => setTimeout(() => resolve('late'), 60_000))
  // Zero and negative limits both hand back the promise itself, so even a minute is waited out.
  const waits = Promise.all([withTimeout(late, 0), withTimeout(late, -1)])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await waits).toEqual(['late', 'late'])
})
