import { useCallback, useEffect, useState } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import { runBackHandlers } from '@/foundation/layout/back-handlers'
import { IS_ANDROID } from '@/platform/platform-name'
import { installEdgeSwipeBack, type SwipeActions } from './edge-swipe'
import { backStep, CONVERSATION_LEFT, coversChatList, type Go, type Navigation } from './navigation'
import { useBackButton } from './use-back-button'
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

  const hasOpenMiniprog = at.module === 'miniprog' && at.openMiniprog !== null
  return {
    asksToExit,
    stackInstant,
    openFullSessionList,
    /** Each of these is absent where there is nothing to leave. */
    leaveChat: (coversChatList(at, chats) && goBack) || undefined,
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
