import { type MouseEvent, useRef } from 'react'

const DOUBLE_TAP_MS = 400
const DOUBLE_TAP_PX = 24

interface Tap {
  button: Element | null
  at: number
  x: number
  y: number
}

/**
 * The second of two quick taps on "Send" lands on the "Stop" that has taken its place, that on "Back"
 * on what the next screen has there, that on "Delete" on the dialog that asks. Nobody means that, so a
 * tap is ignored where a button was tapped just before and has gone or is covered.
 */
export function useStrayTapGuard(): (event: MouseEvent) => void {
  const last = useRef<Tap | null>(null)
  return (event) => {
    // Made with Enter or by a screen reader: all such clicks have one position, and none is a slip.
    if (event.detail === 0) return
    const { target, timeStamp: at, clientX: x, clientY: y } = event
    if (last.current && isStray(last.current, { at, x, y })) {
      event.preventDefault()
      event.stopPropagation()
      return
    }
    const button = target instanceof Element ? target.closest('button') : null
    last.current = { button, at, x, y }
  }
}

const isStray = (before: Tap, { at, x, y }: Omit<Tap, 'button'>): boolean =>
  before.button !== null &&
  at - before.at < DOUBLE_TAP_MS &&
  Math.hypot(x - before.x, y - before.y) < DOUBLE_TAP_PX &&
  !before.button.contains(document.elementFromPoint(before.x, before.y))
