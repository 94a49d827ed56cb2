/*
 * Listens for keys on the whole window and turns arrows, j and k into steps of 1 or -1. The step
 * function is read at the moment of the key press, so the listener isn't attached again when it
 * changes, and null turns stepping off.
 */
import { type RefObject, useEffect } from 'react'
import { useLatest } from '@/foundation/async/use-latest'

const STEPS: Record<string, 1 | -1> = {
  ArrowDown: 1,
  ArrowRight: 1,
  j: 1,
  ArrowUp: -1,
  ArrowLeft: -1,
  k: -1,
}

const isTyping = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target.matches('input, textarea, select'))

/** Leafs through the pack with the keyboard, unless something else lies over it. */
export function usePackKeys(
  viewer: RefObject<HTMLElement | null>,
  step: ((by: 1 | -1) => void) | null,
): void {
  const latest = useLatest(step)
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const by = STEPS[event.key]
      const isShortcut = event.metaKey || event.ctrlKey || event.altKey
      // Matches when the viewer itself or an element around it is inert, as it is under another
      // modal layer.
      const isCovered = viewer.current?.closest('[inert]')
      // Keys that are let through here keep their normal effect, such as moving the caret in a
      // text field; preventDefault comes only after this check.
      if (!by || !latest.current || isShortcut || isCovered || isTyping(event.target)) return
      event.preventDefault()
      latest.current(by)
    }
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [viewer, latest])
}
