import type { MiniprogClient } from '../service/miniprog-client'
import { cacheFirst, MINIPROG_FETCH_TIMEOUT_MS, type OfflineStore } from './cached-fetch'
import { miniprogCacheKeys } from './offline-cache'

/** In memory. */
const KEPT_TILES = 400
/** Coasts and streets stay where they are; nobody needs to be asked for them each day. */
const FRESH_MS = 7 * 24 * 60 * 60_000

/** Asks the server for a piece of the map once, however many pages want it. */
export class MapTiles {
  /** The one used last stands at the end. */
  private readonly tiles = new Map<string, string>()
  private readonly underWay = new Map<string, Promise<string>>()

  constructor(
    private readonly client: Pick<MiniprogClient, 'mapTile'>,
    private readonly store: OfflineStore,
  ) {}

  /** Gives a data URL. */
  async fetch(z: number, x: number, y: number): Promise<string> {
    const place = `${z}/${x}/${y}`
    const known = this.tiles.get(place)
    if (known) {
      this.keep(place, known)
      return known
    }
    return this.underWay.get(place) ?? this.bringOnce(place, () => this.client.mapTile(z, x, y))
  }

  private bringOnce(place: string, ask: () => Promise<string>): Promise<string> {
    const request = this.bring(miniprogCacheKeys.tile(place), ask)
      .then((url) => {
        this.keep(place, url)
        return url
      })
      .finally(() => this.underWay.delete(place))
    this.underWay.set(place, request)
    return request
  }

  private async bring(key: string, ask: () => Promise<string>): Promise<string> {
    const stored = await this.store.get(key).catch(() => null)
    if (stored && Date.now() - stored.savedAt < FRESH_MS) return stored.value as string
    return (await cacheFirst(this.store, key, ask, { timeoutMs: MINIPROG_FETCH_TIMEOUT_MS })).value
  }

  private keep(place: string, url: string): void {
    this.tiles.delete(place)
    this.tiles.set(place, url)
    const [oldest] = this.tiles.keys()
    if (this.tiles.size > KEPT_TILES && oldest) this.tiles.delete(oldest)
  }
}
