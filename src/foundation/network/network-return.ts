import { useEffect } from 'react'
import { useLatest } from '../async/use-latest'
import { networkStatus } from './network-status'

/**
 * Hears each time that the network is back after it was away, or the page after it was asleep: that
 * has cost it all connections.
 */
export function onNetworkReturn(listener: () => void): () => void {
  let wasOffline = false
  const wake = ({ persisted }: PageTransitionEvent) => {
    if (persisted) listener()
  }
  window.addEventListener('pageshow', wake)
  const unsubscribe = networkStatus.subscribe(({ reachability }) => {
    if (reachability === 'offline') wasOffline = true
    else if (wasOffline) {
      wasOffline = false
      listener()
    }
  })
  return () => {
    window.removeEventListener('pageshow', wake)
    unsubscribe()
  }
}

/** What could not be loaded comes by itself as soon as the network is back. */
export function useRetryOnline(isCutOff: boolean, retry: () => unknown): void {
  const latest = useLatest(retry)
  useEffect(() => {
    if (isCutOff) return onNetworkReturn(() => void latest.current())
  }, [isCutOff, latest])
}
