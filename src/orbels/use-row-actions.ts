import { useState } from 'react'
import { useReason } from '@/foundation/async/use-reason'

/** For lists whose rows are worked on side by side: each is busy by itself, and one place tells why the last one failed. */
export function useRowActions() {
  const [busyRows, setBusyRows] = useState<readonly string[]>([])
  const [error, setError] = useState<string | null>(null)
  const reasonOf = useReason()

  return {
    busy: busyRows.length > 0,
    isBusy: (row: string) => busyRows.includes(row),
    error,
    reset: () => setError(null),
    async run(row: string, act: () => Promise<unknown>): Promise<void> {
      setError(null)
      setBusyRows((rows) => [...rows, row])
      try {
        await act()
      } catch (reason) {
        setError(reasonOf(reason))
      }
      setBusyRows((rows) => rows.filter((other) => other !== row))
    },
  }
}
