import { type MouseEvent, useRef } from 'react'
import { afterNextFrame } from './after-next-frame'

const DOUBLE_TAP_MS = 400
const DOUBLE_TAP_PX = 24

interface Tap {
  button: Element | null
  x: number
  y: number
  /** When the user could see what it did: until then, they tap at what was there before. */
  seenAt: number
}

/**
 * The second of two quick taps on "Send" lands on the "Stop" that has taken its place, that on "Back"
 * on what the next screen has there, that on "Delete" on the dialog that asks. Nobody means that, so a
 * tap is ignored where the button that was tapped before has only just gone or been covered.
 */
export function useStrayTapGuard(): (event: MouseEvent) => void {
  const last = useRef<Tap | null>(null)
  return (event) => {
    // Made with Enter or by a screen reader: all such clicks have one position, and none is a slip.
    if (event.detail === 0) return
    const { target, clientX: x, clientY: y } = event
    if (last.current && isStray(last.current, event)) {
      event.preventDefault()
      event.stopPropagation()
      return
    }
    const button = target instanceof Element ? target.closest('button') : null
    const tap: Tap = { button, x, y, seenAt: Number.POSITIVE_INFINITY }
    last.current = tap
    afterNextFrame(() => {
      tap.seenAt = performance.now()
    })
  }
}

const isStray = (before: Tap, { timeStamp, clientX, clientY }: MouseEvent): boolean =>
  before.button !== null &&
  timeStamp - before.seenAt < DOUBLE_TAP_MS &&
  Math.hypot(clientX - before.x, clientY - before.y) < DOUBLE_TAP_PX &&
  !before.button.contains(document.elementFromPoint(before.x, before.y))
