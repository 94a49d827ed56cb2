import { useClient } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { MapTiles } from './offline/map-tiles'
import { type MiniprogOfflineCache, openOfflineCache } from './offline/offline-cache'
import {
  createMiniprogClient,
  type MiniprogClient,
  type MiniprogClientHost,
} from './service/miniprog-client'

/** What all screens of mini programs, and the programs that they open, have in common. */
export interface MiniprogServices {
  client: MiniprogClient
  cache: MiniprogOfflineCache
  mapTiles: MapTiles
}

type Host = MiniprogClientHost & Pick<MobileClient, 'getAuthStateSync'>

/** The same for the same client: what is kept must outlive the screens. */
const servicesOf = new WeakMap<Host, MiniprogServices>()

export function miniprogServicesFor(host: Host): MiniprogServices {
  const known = servicesOf.get(host)
  if (known) return known
  const client = createMiniprogClient(host)
  const cache = openOfflineCache(() => String(host.getAuthStateSync().user?.id ?? ''))
  const services = { client, cache, mapTiles: new MapTiles(client, cache) }
  servicesOf.set(host, services)
  return services
}

export const useMiniprogServices = (): MiniprogServices => miniprogServicesFor(useClient())
