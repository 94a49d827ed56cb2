import { useEffect } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import { onSelecting } from '@/foundation/layout/selecting-finger'
import { useStore } from '@/foundation/state/store'
import { IS_ANDROID } from '@/platform/platform-name'
import type { ChatScreenCore } from '../state/chat-screen-core'
import type { LocalChatScreenProps } from '../state/local-chat-screen-props'

export interface SidePanel {
  isOpen: boolean
  open: () => void
  close: () => void
}

/** The details of a chat: docked beside it where there is room, else above it. */
export function useSidePanel(core: ChatScreenCore, { beside }: LocalChatScreenProps): SidePanel {
  const { go, store } = core
  const showChatPanel = useStore(store, (state) => state.showChatPanel)
  const hasChat = useStore(store, ({ selectedId, inChat }) =>
    Boolean(selectedId && (inChat || !IS_ANDROID)),
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the chat goes
  useEffect(() => {
    if (!hasChat && showChatPanel) go({ showChatPanel: false })
  }, [hasChat, showChatPanel])

  return {
    isOpen: beside ? beside.side === 'right' : showChatPanel,
    open: () => (beside ? beside.setSide('right') : go({ showChatPanel: true })),
    close: () => (beside ? beside.setSide('none') : go({ showChatPanel: false })),
  }
}

const EDGE_WIDTH_PX = 28
const EDGE_SHARE = 0.08
const SWIPE_PX = 36
const STEEPEST = 1.1

/** What reads swipes itself, but for the panel, whose own swipe this is. */
const ELSEWHERE = '.m-backdrop, [data-swipe-owner]:not([data-swipe-owner="panel"])'

/** A swipe from the right edge opens the side panel; a swipe to the right closes it. */
export function usePanelSwipe(panel: SidePanel, enabled: boolean): void {
  const latest = useLatest(panel)
  useEffect(() => {
    if (!enabled) return
    let start: { x: number; y: number } | null = null
    const stop = new AbortController()
    const listen = (type: 'touchstart' | 'touchmove', react: (event: TouchEvent) => void) =>
      document.addEventListener(type, react, { passive: true, signal: stop.signal })
    const end = () => {
      start = null
    }

    listen('touchstart', (event) => {
      const [touch, second] = event.touches
      const isElsewhere = event.target instanceof Element && event.target.closest(ELSEWHERE)
      if (!touch || second || isElsewhere) return end()
      const edge = Math.max(EDGE_WIDTH_PX, innerWidth * EDGE_SHARE)
      const { clientX: x, clientY: y } = touch
      start = latest.current.isOpen || x >= innerWidth - edge ? { x, y } : null
    })
    listen('touchmove', (event) => {
      const [touch] = event.touches
      if (!touch || !start) return
      const right = touch.clientX - start.x
      const down = Math.abs(touch.clientY - start.y)
      const { isOpen, open, close } = latest.current
      if (down > STEEPEST * Math.abs(right)) return end()
      if (Math.abs(right) <= SWIPE_PX || Math.abs(right) <= down) return
      if (isOpen && right > 0) close()
      else if (!isOpen && right < 0) open()
      else return
      end()
    })
    onSelecting(end, stop.signal)
    for (const type of ['touchend', 'touchcancel']) {
      document.addEventListener(type, end, { passive: true, signal: stop.signal })
    }
    return () => stop.abort()
  }, [enabled, latest])
}
