import { useEffect, useRef } from 'react'
import { useLatest } from '@/foundation/async/use-latest'

/** Loads again whenever the user has asked for it; `requests` counts how often that was. */
export function useRefresh(requests: number, reload: () => Promise<void>): void {
  const latestReload = useLatest(reload)
  const answered = useRef(requests)
  useEffect(() => {
    if (requests === answered.current) return
    answered.current = requests
    void latestReload.current()
  }, [requests, latestReload])
}
