import { ApiError } from '../../core/api-error'
import type { ServerCore } from '../../core/server-core'
import { drawTile } from './draw-tile'

const DEEPEST_ZOOM = 24
const KEPT_TILES = 2_000
const TIME_LIMIT_MS = 10_000

interface Tile {
  type: string
  content: string | ArrayBuffer
}

/** Map tiles: drawn here, or those of a tile server, such as https://tiles.example/{z}/{x}/{y}.png. */
export function registerTiles({ signedIn }: Pick<ServerCore, 'signedIn'>): void {
  const address = process.env.ORBEL_TILES_URL
  const tiles = new Map<string, Promise<Tile>>()

  async function makeTile(z: number, x: number, y: number): Promise<Tile> {
    if (!address) return { type: 'image/svg+xml', content: drawTile(z, x, y) }
    const parts: Record<string, number> = { z, x, y }
    const url = address.replace(/\{([zxy])\}/g, (_, name: string) => String(parts[name]))
    const answer = await fetch(url, { signal: AbortSignal.timeout(TIME_LIMIT_MS) }).catch(
      () => null,
    )
    if (!answer?.ok) throw new ApiError(502, 'The tile server gave no tile', 'MAP_TILE_FAILED')
    const type = answer.headers.get('content-type') ?? 'image/png'
    return { type, content: await answer.arrayBuffer() }
  }

  signedIn.get('/api/client/map/tiles/:z/:x/:y', async (c) => {
    const [z = 0, x = 0, y = 0] = ['z', 'x', 'y'].map((name) => Number(c.req.param(name)))
    const isWithin = (value: number, limit: number) =>
      Number.isInteger(value) && value >= 0 && value < limit
    if (!isWithin(z, DEEPEST_ZOOM + 1) || !isWithin(x, 2 ** z) || !isWithin(y, 2 ** z)) {
      throw new ApiError(400, 'There is no such tile', 'INVALID_ARGUMENT')
    }
    const key = `${z}/${x}/${y}`
    const tile = tiles.get(key) ?? makeTile(z, x, y)
    tiles.delete(key)
    tiles.set(key, tile)
    tile.catch(() => tiles.delete(key))
    const [oldest] = tiles.keys()
    if (tiles.size > KEPT_TILES && oldest) tiles.delete(oldest)
    const { type, content } = await tile
    return c.body(content, 200, { 'Content-Type': type })
  })
}
