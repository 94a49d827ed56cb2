import { useCallback, useRef, useState } from 'react'
import { useLatest } from './use-latest'
import { useReason } from './use-reason'

type Progress = { busy: boolean; done: boolean; error: string | null }

const IDLE: Progress = { busy: false, done: false, error: null }

export interface Action<Args extends unknown[]> extends Progress {
  /** Resolves to whether it succeeded. Does nothing while an earlier run is busy. */
  run: (...args: Args) => Promise<boolean>
  /** Forgets the last outcome. */
  reset: () => void
}

/** Something that the user starts, such as saving a form: busy, then done or an error text. */
export function useAction<Args extends unknown[]>(
  perform: (...args: Args) => Promise<unknown>,
): Action<Args> {
  const [progress, setProgress] = useState(IDLE)
  const latestPerform = useLatest(perform)
  const reasonOf = useReason()
  const busy = useRef(false)

  const run = useCallback(
    async (...args: Args) => {
      if (busy.current) return false
      busy.current = true
      setProgress({ ...IDLE, busy: true })
      try {
        await latestPerform.current(...args)
        setProgress({ ...IDLE, done: true })
        return true
      } catch (reason) {
        setProgress({ ...IDLE, error: reasonOf(reason) })
        return false
      } finally {
        busy.current = false
      }
    },
    [latestPerform, reasonOf],
  )

  const reset = useCallback(() => {
    if (!busy.current) setProgress(IDLE)
  }, [])

  return { ...progress, run, reset }
}
