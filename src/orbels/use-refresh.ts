import { useEffect } from 'react'
import { useLatest } from '@/foundation/async/use-latest'

/** Loads again whenever the user has asked for it; `requests` counts how often that was. */
export function useRefresh(requests: number, reload: () => Promise<void>): void {
  const latestReload = useLatest(reload)
  useEffect(() => {
    if (requests > 0) void latestReload.current()
  }, [requests, latestReload])
}
