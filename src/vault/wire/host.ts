import { requestNatively } from '@/api/http/native-http'
import { getHost, type Host, type NativeHttp } from '@/platform/host'
import { type Clock, systemClock } from '../clock'
import type { TransferHost } from '../files/url-transfer'
import { type FrameCrypto, toBytes } from './frame-codec'
import { openSideLine } from './line/side-line'
import { openSyncLine, type Send, type SyncLine, sendBy } from './line/sync-line'

/**
 * All that the sync takes from the world around it. A test puts its own in place, with a clock,
 * a network and a random source that it controls.
 */
export interface SyncHost extends Clock, TransferHost, Pick<Host, 'http' | 'network'> {
  fetch: typeof fetch
  /** For short requests, of which there are many. */
  line: SyncLine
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
    line: openLine(http),
    openSocket: (url) => new WebSocket(url),
    crypto,
    ...systemClock,
  }
}

function openLine(http: NativeHttp | null): SyncLine {
  if (!http && 'Worker' in globalThis) return openSideLine()
  return openSyncLine(http ? sendNatively(http) : sendBy((...request) => fetch(...request)), crypto)
}

export function sendNatively(http: NativeHttp): Send {
  return async ({ method = 'GET', headers = {}, body, url }) => {
    const request = { url, method, headers, body, responseType: 'arraybuffer' } as const
    const { status, data } = await requestNatively(http, request)
    // A failure may come as text.
    return { status, headers: [], body: toBytes(data ?? '').buffer }
  }
}
