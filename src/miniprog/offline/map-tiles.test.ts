import { beforeEach, expect, test, vi } from 'vitest'
import { setClient } from '@/foundation/client-access'
import { fetchMapTile } from './map-tiles'

const miniprogMapTile = vi.fn()

beforeEach(() => {
  miniprogMapTile.mockReset()
  miniprogMapTile.mockImplementation(async (...place: number[]) => ({ ok: true, data: `${place}` }))
  setClient({ miniprogMapTile } as never)
})

test('a tile is asked for once, a failed one again', async () => {
  const tiles = await Promise.all([fetchMapTile(3, 1, 1), fetchMapTile(3, 1, 1)])
  expect(tiles).toEqual(['3,1,1', '3,1,1'])
  await fetchMapTile(3, 1, 1)
  expect(miniprogMapTile).toHaveBeenCalledTimes(1)

  miniprogMapTile.mockResolvedValueOnce({ ok: false, status: 0, error: 'x', code: 'NETWORK_ERROR' })
  await expect(fetchMapTile(3, 2, 2)).rejects.toMatchObject({ code: 'NETWORK_ERROR' })
  expect(await fetchMapTile(3, 2, 2)).toBe('3,2,2')
})

test('four hundred tiles stay, those that were seen last', async () => {
  const visit = async (from: number, to: number) => {
    for (let x = from; x <= to; x++) await fetchMapTile(12, x, 0)
  }
  await visit(1, 400)
  await fetchMapTile(12, 1, 0)
  await visit(401, 401)
  miniprogMapTile.mockClear()
  await fetchMapTile(12, 1, 0)
  expect(miniprogMapTile).not.toHaveBeenCalled()
  await fetchMapTile(12, 2, 0)
  expect(miniprogMapTile).toHaveBeenCalledTimes(1)
})
