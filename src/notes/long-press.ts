import { type MouseEvent, type TouchEvent, useEffect, useRef } from 'react'
import { useLatest } from '@/foundation/async/use-latest'

export const VAULT_LONG_PRESS_MS = 500
/** A phone that was busy hears only then that the finger has long gone: a tap is no long press. */
const HEARING_MS = 100

/** Acts when a finger has rested for so long. Returns the way to call that off. */
export function afterLongPress(act: () => void): () => void {
  let timer = setTimeout(() => {
    timer = setTimeout(act, HEARING_MS)
  }, VAULT_LONG_PRESS_MS - HEARING_MS)
  return () => clearTimeout(timer)
}

/**
 * For an element that reacts to a finger resting on it. A request for its context menu counts as
 * one too; without a callback nothing is armed.
 */
export function useLongPress(onLongPress: (() => void) | undefined) {
  const latest = useLatest(onLongPress)
  const callOff = useRef(() => {})
  /** Some phones ask for the context menu as well, just after the timer ran out. */
  const isHandled = useRef(false)
  const wasLong = useRef(false)

  const disarm = () => callOff.current()
  useEffect(() => () => callOff.current(), [])

  const act = () => {
    wasLong.current = true
    latest.current?.()
  }

  if (!onLongPress) return {}
  return {
    onTouchStart: () => {
      disarm()
      isHandled.current = false
      wasLong.current = false
      callOff.current = afterLongPress(() => {
        isHandled.current = true
        act()
      })
    },
    onTouchMove: disarm,
    onTouchEnd: (event: TouchEvent) => {
      disarm()
      // Some phones send a tap now: it would hit whatever has opened below the finger.
      if (wasLong.current) event.preventDefault()
    },
    onTouchCancel: disarm,
    onContextMenu: (event: MouseEvent) => {
      event.preventDefault()
      disarm()
      if (!isHandled.current) act()
      isHandled.current = false
    },
  }
}
