import { useLayoutEffect, useRef } from 'react'

/** A reference that always holds the newest value, for handlers that outlive the render. */
export function useLatest<T>(value: T): { readonly current: T } {
  const latest = useRef(value)
  useLayoutEffect(() => {
    latest.current = value
  })
  return latest
}
