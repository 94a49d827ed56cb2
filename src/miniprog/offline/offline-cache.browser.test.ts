import { openDB } from 'idb'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { IndexedOfflineStore } from './offline-cache'

const NAME = 'orbel-miniprog-cache'
/** A fifteenth of what there is room for. */
const PART = 1000
let user = 'ann'
let store: IndexedOfflineStore

beforeEach(() => {
  // Else a store would still clear up while the next test counts that.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  user = 'ann'
  store = new IndexedOfflineStore(() => user, 15 * PART)
})
afterEach(async () => {
  vi.restoreAllMocks()
  vi.useRealTimers()
  const database = await openDB(NAME)
  await database.clear('entries')
  database.close()
})

const kept = async (key: string) => (await store.get(key))?.value

test("a user never meets another one's copies", async () => {
  await store.put('list', ['units'], 'ann')
  expect(await kept('list')).toEqual(['units'])
  user = 'bob'
  expect(await kept('list')).toBeUndefined()
  await store.put('list', ["Ann's late answer"], 'ann')
  expect(await kept('list')).toBeUndefined()
  user = ''
  await store.put('list', ['nobody'], '')
  user = 'ann'
  expect(await kept('list')).toBeUndefined()
})

test('the oldest copies make room, and the largest are not kept', async () => {
  let now = 1000
  vi.spyOn(Date, 'now').mockImplementation(() => now++)
  // Two characters of each are the quotes.
  const text = 'x'.repeat(3.5 * PART)
  for (const key of ['a', 'b', 'c', 'd', 'e']) await store.put(key, text, 'ann')
  await store.prune()
  expect(await Promise.all(['a', 'b', 'c'].map(async (key) => Boolean(await kept(key))))).toEqual([
    false,
    false,
    true,
  ])
  await store.put('f', 'x'.repeat(3.75 * PART - 2), 'ann')
  expect(await kept('f')).toBeTruthy()
  await store.put('g', 'x'.repeat(3.75 * PART - 1), 'ann')
  expect(await kept('g')).toBeUndefined()
})

test('what is kept is read through only when it may have become too much', async () => {
  const readThrough = vi.spyOn(IDBObjectStore.prototype, 'getAll')
  const put = async (key: string, size: number) => {
    await store.put(key, 'x'.repeat(size), 'ann')
    vi.advanceTimersByTime(5_000)
  }
  await put('a', 3.5 * PART)
  await vi.waitFor(() => expect(readThrough).toHaveBeenCalledTimes(1), 25_000)
  await put('tile:1/0/0', 30)
  for (const key of ['b', 'c', 'd']) await put(key, 3.5 * PART)
  expect(await kept('a')).toBeTruthy()
  expect(readThrough).toHaveBeenCalledTimes(1)
  await put('e', 3.5 * PART)
  await vi.waitFor(async () => expect(await kept('a')).toBeUndefined(), 25_000)
})

test('pieces of the map make room before programs do', async () => {
  const text = 'x'.repeat(3.5 * PART)
  for (const key of ['page:units:a', 'tile:1/0/0', 'tile:1/0/1', 'tile:1/1/0', 'tile:1/1/1']) {
    await store.put(key, text, 'ann')
  }
  await store.prune()
  expect(await kept('page:units:a')).toBe(text)
  expect(await kept('tile:1/0/0')).toBeUndefined()
})

test('a deleted program leaves nothing behind, and its neighbours alone', async () => {
  for (const key of ['bundle:units', 'page:units:a', 'tasks:units', 'bundle:units-2', 'list']) {
    await store.put(key, key, 'ann')
  }
  await store.removeProgram('units')
  expect([await kept('bundle:units'), await kept('page:units:a')]).toEqual([undefined, undefined])
  expect([await kept('bundle:units-2'), await kept('list')]).toEqual(['bundle:units-2', 'list'])
})
