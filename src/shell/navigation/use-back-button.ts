import { useEffect, useRef, useState } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import {
  countBackHandlers,
  onBackHandlersChange,
  runBackHandlers,
} from '@/foundation/layout/back-handlers'
import { getHost } from '@/platform/host'

const BACK_EXIT_WINDOW_MS = 2_000

/**
 * The Back button of Android and of browsers. `goBack` takes one step back in the shell, and is null
 * at its very beginning; there a second press soon after the first leaves the app. Returns whether
 * to say so.
 */
export function useBackButton(goBack: (() => void) | null): boolean {
  const latestGoBack = useLatest(goBack)
  const shellSteps = goBack ? 1 : 0
  const [asksAgain, setAsksAgain] = useState(false)
  const lastPress = useRef(Number.NEGATIVE_INFINITY)

  useEffect(() => {
    const tellHost = () => getHost().app.keepBackSteps(countBackHandlers() + shellSteps)
    tellHost()
    return onBackHandlersChange(tellHost)
  }, [shellSteps])

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const stop = getHost().app.onBackButton((canGoBack) => {
      if (runBackHandlers()) return
      if (latestGoBack.current) {
        latestGoBack.current()
        return
      }
      if (canGoBack) {
        window.history.back()
        return
      }
      const now = performance.now()
      if (now - lastPress.current < BACK_EXIT_WINDOW_MS) {
        void getHost().app.exit()
        return
      }
      lastPress.current = now
      setAsksAgain(true)
      clearTimeout(timer)
      timer = setTimeout(() => setAsksAgain(false), BACK_EXIT_WINDOW_MS)
    })
    return () => {
      stop()
      clearTimeout(timer)
    }
  }, [latestGoBack])

  return asksAgain
}
