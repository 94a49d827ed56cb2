import { useEffect, useState } from 'react'

/** Whether the user has waited for longer than that. Each attempt is given its time. */
export function useIsLate(waiting: boolean, patienceMs: number, attempt = 0): boolean {
  const [isLate, setIsLate] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt begins anew
  useEffect(() => {
    if (!waiting) return
    const timer = setTimeout(() => setIsLate(true), patienceMs)
    return () => {
      clearTimeout(timer)
      setIsLate(false)
    }
  }, [waiting, patienceMs, attempt])
  return isLate
}
