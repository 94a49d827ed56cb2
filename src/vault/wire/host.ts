import type { Host } from '@/platform/host'
import { getHost } from '@/platform/host'
import { type Clock, systemClock } from '../clock'
import type { TransferHost } from '../files/url-transfer'
import type { FrameCrypto } from './frame-codec'
import { createSideFetch } from './side-fetch'

/**
 * All that the sync takes from the world around it. A test puts its own in place, with a clock,
 * a network and a random source that it controls.
 */
export interface SyncHost extends Clock, TransferHost, Pick<Host, 'http' | 'network'> {
  fetch: typeof fetch
  /** For short requests, of which there are many. */
  sideFetch: typeof fetch
  openSocket(url: string): WebSocket
  crypto: FrameCrypto
}

export function currentSyncHost({ files, transfer, http, network } = getHost()): SyncHost {
  return {
    files,
    transfer,
    http,
    network,
    fetch: (input, options) => fetch(input, options),
    sideFetch: createSideFetch(),
    openSocket: (url) => new WebSocket(url),
    crypto,
    ...systemClock,
  }
}
