import { type UIEvent, useEffect, useRef } from 'react'
import { afterNextFrame } from './after-next-frame'

/** Until then, nobody has read a question, and a finger may still be on its way to what it covers. */
const DEAF_MS = 500

/**
 * For the frame of a question that allows something, as its `onClickCapture`. A question may appear
 * under a finger that taps quickly, so its buttons are deaf until it has been in sight for half a
 * second without a tap. Gives nothing for a frame that only the user opens.
 */
export function useQuestionGuard(comesByItself = true): ((event: UIEvent) => void) | undefined {
  const quietSince = useRef(Number.POSITIVE_INFINITY)
  const touchedAt = useRef(Number.NEGATIVE_INFINITY)

  useEffect(() => {
    if (!comesByItself) return
    const noteTouch = ({ timeStamp }: Event) => {
      touchedAt.current = timeStamp
    }
    window.addEventListener('pointerdown', noteTouch, true)
    afterNextFrame(() => {
      quietSince.current = performance.now()
    })
    return () => window.removeEventListener('pointerdown', noteTouch, true)
  }, [comesByItself])

  if (!comesByItself) return undefined
  return (event) => {
    // On iPhones, a click bears the time at which the page got to it. Keys have no touch before it.
    const at = event.detail === 0 ? event.timeStamp : touchedAt.current
    if (at - quietSince.current >= DEAF_MS) return
    quietSince.current = Math.max(quietSince.current, at)
    event.preventDefault()
    event.stopPropagation()
  }
}
