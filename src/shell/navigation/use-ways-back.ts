import { useCallback, useEffect, useRef, useState } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import {
  countBackHandlers,
  onBackHandlersChange,
  runBackHandlers,
} from '@/foundation/layout/back-handlers'
import { getHost } from '@/platform/host'
import { IS_ANDROID } from '@/platform/platform-name'
import { SETTINGS_PARENT } from '../settings/settings-screens'
import { installEdgeSwipeBack, type SwipeActions } from './edge-swipe'
import { backStep, CONVERSATION_LEFT, coversChatList, type Go, type Navigation } from './navigation'
import type { ComputerSource } from './use-computer-source'

/** All ways back: the buttons in the bars, Back of the phone or browser, and the swipe. */
export function useWaysBack(at: Navigation, go: Go, computer: ComputerSource, split: boolean) {
  const chats = { split, inComputerChat: computer.ui.inChat }
  const step = backStep(at, chats)
  const goBack = step && (() => (step === 'computer-back' ? computer.back() : go(step)))
  const asksToExit = useBackButton(goBack)
  useEdgeSwipeBack({
    isDrawerOpen: () => at.showSessions,
    closeDrawer: () => go({ showSessions: false }),
    goBack(area) {
      if (!runBackHandlers() && area !== 'viewer') goBack?.()
    },
  })

  /** The list of chats appears at once below the finger, without the animation of a tap. */
  const [stackInstant, setStackInstant] = useState(false)
  const openFullSessionList = useCallback(() => {
    setStackInstant(true)
    go(CONVERSATION_LEFT)
    requestAnimationFrame(() => requestAnimationFrame(() => setStackInstant(false)))
  }, [go])

  const settingsParent = at.module === 'settings' ? SETTINGS_PARENT[at.settingsScreen] : null
  const hasOpenMiniprog = at.module === 'miniprog' && at.openMiniprog !== null
  return {
    asksToExit,
    stackInstant,
    openFullSessionList,
    /** Each of these is absent where there is nothing to leave. */
    leaveChat: (coversChatList(at, chats) && goBack) || undefined,
    leaveSettingsScreen: settingsParent ? () => go({ settingsScreen: settingsParent }) : undefined,
    closeMiniprog: hasOpenMiniprog ? () => go({ openMiniprog: null }) : undefined,
  }
}

/** Swiping means Back where the phone has no Back of its own. */
function useEdgeSwipeBack(actions: SwipeActions): void {
  const latest = useLatest(actions)
  useEffect(() => {
    if (IS_ANDROID) return
    return installEdgeSwipeBack({
      isDrawerOpen: () => latest.current.isDrawerOpen(),
      closeDrawer: () => latest.current.closeDrawer(),
      goBack: (area) => latest.current.goBack(area),
    })
  }, [latest])
}

const EXIT_WINDOW_MS = 2_000

/**
 * The Back button of Android and of browsers. `goBack` takes one step back in the shell, and is null
 * at its very beginning; there a second press soon after the first leaves the app. Returns whether
 * to say so.
 */
function useBackButton(goBack: (() => void) | null): boolean {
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
      if (now - lastPress.current < EXIT_WINDOW_MS) {
        void getHost().app.exit()
        return
      }
      lastPress.current = now
      setAsksAgain(true)
      clearTimeout(timer)
      timer = setTimeout(() => setAsksAgain(false), EXIT_WINDOW_MS)
    })
    return () => {
      stop()
      clearTimeout(timer)
    }
  }, [latestGoBack])

  return asksAgain
}
