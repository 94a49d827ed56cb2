import { type MouseEvent, useEffect, useRef } from 'react'
import { useLatest } from '@/foundation/async/use-latest'

export const VAULT_LONG_PRESS_MS = 500
/** A phone that was busy hears only then that the finger has long gone: a tap is no long press. */
const HEARING_MS = 100

/**
 * For an element that reacts to a finger resting on it. A request for its context menu counts as
 * one too; without a callback nothing is armed.
 */
export function useLongPress(onLongPress: (() => void) | undefined) {
  const latest = useLatest(onLongPress)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  /** Some phones ask for the context menu as well, just after the timer ran out. */
  const isHandled = useRef(false)

  const disarm = () => clearTimeout(timer.current)
  useEffect(() => () => clearTimeout(timer.current), [])

  if (!onLongPress) return {}
  return {
    onTouchStart: () => {
      disarm()
      isHandled.current = false
      const press = () => {
        isHandled.current = true
        latest.current?.()
      }
      timer.current = setTimeout(() => {
        timer.current = setTimeout(press, HEARING_MS)
      }, VAULT_LONG_PRESS_MS - HEARING_MS)
    },
    onTouchMove: disarm,
    onTouchEnd: disarm,
    onTouchCancel: disarm,
    onContextMenu: (event: MouseEvent) => {
      event.preventDefault()
      disarm()
      if (!isHandled.current) latest.current?.()
      isHandled.current = false
    },
  }
}
