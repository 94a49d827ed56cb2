import { useCallback, useEffect, useRef } from 'react'
import { useLatest } from './use-latest'

/**
 * A way onward for the end of a request, closed once the component has gone: whoever left meanwhile
 * is not taken along.
 */
export function useWhileShown<Args extends unknown[]>(goOn: (...args: Args) => void) {
  const latest = useLatest(goOn)
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  return useCallback(
    (...args: Args) => {
      if (isShown.current) latest.current(...args)
    },
    [latest],
  )
}
