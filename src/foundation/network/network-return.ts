import { useEffect } from 'react'
import { useLatest } from '../async/use-latest'
import { networkStatus } from './network-status'

/** Hears each time that the network is back after it was away. */
export function onNetworkReturn(listener: () => void): () => void {
  let wasOffline = false
  return networkStatus.subscribe(({ reachability }) => {
    if (reachability === 'offline') wasOffline = true
    else if (wasOffline) {
      wasOffline = false
      listener()
    }
  })
}

/** What could not be loaded comes by itself as soon as the network is back. */
export function useRetryOnline(isCutOff: boolean, retry: () => unknown): void {
  const latest = useLatest(retry)
  useEffect(() => {
    if (isCutOff) return onNetworkReturn(() => void latest.current())
  }, [isCutOff, latest])
}
