import { type UIEvent, useEffect, useRef } from 'react'
import { afterNextFrame } from './after-next-frame'

/** Until then, nobody has read a question, and a finger may still be on its way to what it covers. */
const DEAF_MS = 500

/** Who fills in a form looks up after a word, and not always: so long they may pause before the next field. */
const NEXT_FIELD_MS = 3_000

export interface QuestionGuard {
  onMouseDownCapture?: (event: UIEvent) => void
  onClickCapture?: (event: UIEvent) => void
  onKeyDownCapture?: (event: UIEvent) => void
}

/**
 * Goes onto the frame of a question that allows something. A question may appear under a finger that taps
 * quickly, or amid a word, so it is deaf until it has been in sight for half a second without a tap or
 * key. Gives nothing for a frame that only the user opens.
 */
export function useQuestionGuard(comesByItself = true): QuestionGuard {
  const quietSince = useRef(Number.POSITIVE_INFINITY)
  const touchedAt = useRef(Number.NEGATIVE_INFINITY)
  /** Until then they may have gone to a frame, such as a mini program's page, and nobody here heard them. */
  const keysHeardSince = useRef(Number.NEGATIVE_INFINITY)

  useEffect(() => {
    if (!comesByItself) return
    const noteTouch = ({ timeStamp }: Event) => {
      touchedAt.current = timeStamp
      // A quick tap beside the question may be followed by one at its answer.
      if (timeStamp - quietSince.current < DEAF_MS) {
        quietSince.current = Math.max(quietSince.current, timeStamp)
      }
    }
    const noteFocus = () => {
      keysHeardSince.current = performance.now()
    }
    // A page can also let go of the keys, amid a word or behind it: then they go nowhere until Tab leads here.
    const noteLostKey = ({ key, ctrlKey, metaKey, target, timeStamp }: KeyboardEvent) => {
      if (target !== document.body) return
      // Whoever scrolls with Space, or zooms, is writing nothing.
      const isLetter = key.length === 1 && key !== ' ' && !ctrlKey && !metaKey
      const isNextField = key === 'Tab' && timeStamp - keysHeardSince.current < NEXT_FIELD_MS
      if (isLetter || isNextField) keysHeardSince.current = timeStamp
    }
    window.addEventListener('pointerdown', noteTouch, true)
    window.addEventListener('keydown', noteLostKey, true)
    window.addEventListener('focus', noteFocus)
    afterNextFrame(() => {
      quietSince.current = performance.now()
      keysHeardSince.current = quietSince.current
    })
    return () => {
      window.removeEventListener('pointerdown', noteTouch, true)
      window.removeEventListener('keydown', noteLostKey, true)
      window.removeEventListener('focus', noteFocus)
    }
  }, [comesByItself])

  if (!comesByItself) return {}
  const ignoreHaste = (event: UIEvent) => {
    const isKey = 'key' in event
    // On iPhones, a click bears the time at which the page got to it.
    const at = isTap(event) ? touchedAt.current : event.timeStamp
    const since = isKey ? Math.max(quietSince.current, keysHeardSince.current) : quietSince.current
    if (at - since >= DEAF_MS) {
      // Whoever taps at a field may type at once, though that tap has brought the keys here.
      keysHeardSince.current = Number.NEGATIVE_INFINITY
      return
    }
    quietSince.current = Math.max(quietSince.current, at)
    // Whoever only moves on allows nothing.
    if (isKey && event.key === 'Tab') return
    event.preventDefault()
    event.stopPropagation()
  }
  return {
    // A list opens before the click, and takes keys without one.
    onMouseDownCapture: ignoreHaste,
    onClickCapture: ignoreHaste,
    onKeyDownCapture: ignoreHaste,
  }
}

/** Keys and screen readers click without a touch; in Firefox, only the missing pointer tells. */
const isTap = ({ detail, nativeEvent }: UIEvent): boolean =>
  detail > 0 && !('pointerType' in nativeEvent && nativeEvent.pointerType === '')
