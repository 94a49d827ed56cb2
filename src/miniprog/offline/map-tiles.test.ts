/*
 * Checks when MapTiles asks the service for a tile and when it answers from memory or from the
 * store. The mock answers with the tile's place as text, and its count of calls shows which tiles
 * came from elsewhere. Tests with a store of nothing see the memory alone; those that make a new
 * MapTiles over one store see what outlasts a start.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { MiniprogClientError } from '../service/client-error'
import type { OfflineStore } from './cached-fetch'
import { MapTiles } from './map-tiles'
import { createMemoryCache } from './offline-cache'

const mapTile = vi.fn()
const lost = new MiniprogClientError('x', { status: 0, code: 'NETWORK_ERROR' })
const storeOfNothing: OfflineStore = { owner: () => '', get: async () => null, put: async () => {} }

beforeEach(() => {
  // The reset also drops one-time answers left by an earlier test; the default answer has to be
  // set after it.
  mapTile.mockReset()
  mapTile.mockImplementation(async (...place: number[]) => `${place}`)
})

test('a tile is asked for once, a failed one again', async () => {
  const map = new MapTiles({ mapTile }, storeOfNothing)
  // Both calls start before either has an answer, yet they share one request.
  const tiles = await Promise.all([map.fetch(3, 1, 1), map.fetch(3, 1, 1)])
  expect(tiles).toEqual(['3,1,1', '3,1,1'])
  await map.fetch(3, 1, 1)
  expect(mapTile).toHaveBeenCalledTimes(1)

  mapTile.mockRejectedValueOnce(lost)
  await expect(map.fetch(3, 2, 2)).rejects.toMatchObject({ code: 'NETWORK_ERROR' })
  expect(await map.fetch(3, 2, 2)).toBe('3,2,2')
})

test('four hundred tiles stay in memory, those that were seen last', async () => {
  const map = new MapTiles({ mapTile }, storeOfNothing)
  const visit = async (from: number, to: number) => {
    for (let x = from; x <= to; x++) await map.fetch(12, x, 0)
  }
  await visit(1, 400)
  // Seen again, tile 1 becomes the newest and tile 2 the oldest. Tile 401 then pushes out tile 2,
  // which is why only that one is asked for again below.
  await map.fetch(12, 1, 0)
  await visit(401, 401)
  mapTile.mockClear()
  await map.fetch(12, 1, 0)
  expect(mapTile).not.toHaveBeenCalled()
  await map.fetch(12, 2, 0)
  expect(mapTile).toHaveBeenCalledTimes(1)
})

test('after a start the map is there without the server, and a week later it is asked once more', async () => {
  let now = Date.now()
  vi.spyOn(Date, 'now').mockImplementation(() => now)
  const store = createMemoryCache(() => 'ann')
  const tileAfterStart = () => new MapTiles({ mapTile }, store).fetch(3, 1, 1)
  await tileAfterStart()
  await tileAfterStart()
  expect(mapTile).toHaveBeenCalledTimes(1)

  // Eight days, one more than the week for which a stored tile answers without the server.
  now += 8 * 24 * 60 * 60_000
  mapTile.mockRejectedValueOnce(lost)
  expect(await tileAfterStart()).toBe('3,1,1')
  mapTile.mockResolvedValueOnce('new')
  expect(await tileAfterStart()).toBe('new')
  // The one-time answer is used up and the mock would now say '3,1,1', so 'new' can only come from
  // the store.
  expect(await tileAfterStart()).toBe('new')
  vi.restoreAllMocks()
})

test('an old piece of the map stands in where the line has stalled', async () => {
  vi.useFakeTimers({ now: 0 })
  const store = createMemoryCache(() => 'ann')
  // The key has to match the one that MapTiles builds from z, x and y, or there would be no copy
  // to fall back on.
  await store.put('tile:3/1/1', 'old', 'ann')
  vi.setSystemTime(8 * 24 * 60 * 60_000)
  // This request never settles, so only a time limit can bring the old tile; the five seconds
  // below let it run out.
  mapTile.mockReturnValueOnce(new Promise(() => {}))
  const tile = new MapTiles({ mapTile }, store).fetch(3, 1, 1)
  await vi.advanceTimersByTimeAsync(5_000)
  vi.useRealTimers()
  expect(await tile).toBe('old')
})
