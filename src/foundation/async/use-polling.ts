import { useEffect } from 'react'
import { useLatest } from './use-latest'

/**
 * Repeats the task with `periodMs` between its runs, never two at once, while the page is visible;
 * a page that becomes visible again runs it at once. A null period stops it. The signal ends with
 * the polling.
 */
export function usePolling(
  task: (signal: AbortSignal) => Promise<unknown>,
  periodMs: number | null,
): void {
  const latestTask = useLatest(task)

  useEffect(() => {
    if (periodMs === null) return
    const owner = new AbortController()
    let running = false
    let timer: ReturnType<typeof setTimeout> | undefined

    const wait = () => {
      clearTimeout(timer)
      if (!owner.signal.aborted && !document.hidden) timer = setTimeout(runOnce, periodMs)
    }
    const runOnce = async () => {
      if (running) return
      running = true
      clearTimeout(timer)
      try {
        await latestTask.current(owner.signal)
      } catch {
        // The task shows its own failures; the next run tries again.
      }
      running = false
      wait()
    }
    const followPage = () => {
      if (document.hidden) clearTimeout(timer)
      else void runOnce()
    }

    wait()
    document.addEventListener('visibilitychange', followPage)
    return () => {
      owner.abort()
      clearTimeout(timer)
      document.removeEventListener('visibilitychange', followPage)
    }
  }, [periodMs, latestTask])
}
