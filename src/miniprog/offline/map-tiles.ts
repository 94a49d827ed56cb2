import { MiniprogClient } from '../service/miniprog-client'

const KEPT_TILES = 400

/** The one used last stands at the end. */
const tiles = new Map<string, string>()
const underWay = new Map<string, Promise<string>>()

/** A piece of the map as a data URL, asked of the server once however many pages want it. */
export async function fetchMapTile(z: number, x: number, y: number): Promise<string> {
  const key = `${z}/${x}/${y}`
  const known = tiles.get(key)
  if (known) {
    keep(key, known)
    return known
  }
  const request = underWay.get(key) ?? fetchOnce(key, () => MiniprogClient.mapTile(z, x, y))
  return request
}

function fetchOnce(key: string, ask: () => Promise<string>): Promise<string> {
  const request = ask()
    .then((url) => {
      keep(key, url)
      return url
    })
    .finally(() => underWay.delete(key))
  underWay.set(key, request)
  return request
}

function keep(key: string, url: string): void {
  tiles.delete(key)
  tiles.set(key, url)
  const [oldest] = tiles.keys()
  if (tiles.size > KEPT_TILES && oldest) tiles.delete(oldest)
}
