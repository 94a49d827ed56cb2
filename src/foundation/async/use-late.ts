import { useEffect, useState } from 'react'

/** A value as it was a moment ago, so that what follows from a change has a task of its own. */
export function useLate<T>(value: T): T {
  const [late, setLate] = useState(value)
  useEffect(() => {
    const timer = setTimeout(() => setLate(() => value))
    return () => clearTimeout(timer)
  }, [value])
  return late
}
