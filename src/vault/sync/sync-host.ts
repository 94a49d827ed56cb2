import type { Host } from '@/platform/host'
import { getHost } from '@/platform/host'
import type { TransferHost } from '../files/url-transfer'
import type { FrameCrypto } from '../sync-wire/sync-frame-codec'

/** Stops a timer that has not fired yet. */
export type CancelTimer = () => void

/**
 * All that the sync takes from the world around it. A test puts its own in place, with a clock,
 * a network and a random source that it controls.
 */
export interface SyncHost extends TransferHost, Pick<Host, 'http' | 'network'> {
  fetch: typeof fetch
  openSocket(url: string): WebSocket
  crypto: FrameCrypto
  now(): number
  schedule(callback: () => void, delayMs: number): CancelTimer
}

export const systemClock: Pick<SyncHost, 'now' | 'schedule'> = {
  now: () => Date.now(),
  schedule(callback, delayMs) {
    const timer = setTimeout(callback, delayMs)
    return () => clearTimeout(timer)
  },
}

export function currentSyncHost({ files, transfer, http, network } = getHost()): SyncHost {
  return {
    files,
    transfer,
    http,
    network,
    fetch: (input, options) => fetch(input, options),
    openSocket: (url) => new WebSocket(url),
    crypto,
    ...systemClock,
  }
}
