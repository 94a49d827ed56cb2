import { useEffect, useState } from 'react'
import {
  FOCUS_GAP_MS,
  hasMouse,
  isTextEntryElement,
  subscribeKeyboardFocus,
} from '@/foundation/layout/keyboard-focus'
import { IS_ANDROID } from '@/platform/platform-name'

/** What shrinks less is no keyboard. */
const KEYBOARD_MIN_INSET_PX = 72

interface KeyboardInset {
  open: boolean
  /** How much lower the window is than without a keyboard, in pixels. */
  inset: number
  /** The part of it that still lies over the page; Android shrinks the window instead. */
  covered: number
}

const CLOSED = { inset: 0, covered: 0 }

const focusedEntry = () => {
  const element = document.activeElement
  return isTextEntryElement(element) && element instanceof HTMLElement ? element : null
}

/** Its page may hold a text field, which nobody here can see. */
const isFrameFocused = () => document.activeElement instanceof HTMLIFrameElement

/** Not by `innerHeight`: some iPhones take the keyboard off that, though the page goes on below it. */
function coveredByKeyboard(): number {
  const area = window.visualViewport
  if (!area) return 0
  const pageHeight = document.documentElement.clientHeight / area.scale
  return Math.max(0, pageHeight - area.height - area.offsetTop)
}

/** An iPhone doesn't always tell that the keyboard has come, or that a field with the focus has gone. */
const LOOK_MS = 300

export function useKeyboardInset(): KeyboardInset {
  const [hasFocus, setHasFocus] = useState(false)
  const [noticed, setNoticed] = useState(false)
  const [measured, setMeasured] = useState(CLOSED)

  useEffect(() => subscribeKeyboardFocus(setNoticed), [])

  useEffect(() => {
    let fullHeight = window.innerHeight
    let width = window.innerWidth
    let wasOpen = false
    let gap: ReturnType<typeof setTimeout> | undefined
    let looking: ReturnType<typeof setInterval> | undefined
    const stop = new AbortController()

    const measure = () => {
      const covered = coveredByKeyboard()
      // A desk's window is lower when its user has moved its edge.
      const lost = hasMouse() ? 0 : fullHeight - window.innerHeight
      const inset = Math.max(covered, lost)
      const isOpen = inset >= KEYBOARD_MIN_INSET_PX
      const now = isOpen ? { inset, covered } : CLOSED
      setMeasured((before) =>
        before.inset === now.inset && before.covered === now.covered ? before : now,
      )
      // Android's own way to close the keyboard leaves the field focused, and the bar hidden.
      if (IS_ANDROID && wasOpen && !isOpen) focusedEntry()?.blur()
      wasOpen = isOpen
    }
    const settle = () => {
      fullHeight = window.innerHeight
      wasOpen = false
      setMeasured(CLOSED)
    }
    const onFocusIn = () => {
      // A field that was taken away may not have told that it lost the focus.
      if (!focusedEntry()) return onFocusOut()
      setHasFocus(true)
      fullHeight = Math.max(fullHeight, window.innerHeight)
      measure()
      clearInterval(looking)
      looking = setInterval(() => (focusedEntry() ? measure() : onFocusOut()), LOOK_MS)
    }
    const onFocusOut = () => {
      clearTimeout(gap)
      gap = setTimeout(() => {
        const entry = focusedEntry()
        setHasFocus(entry !== null)
        if (entry) return measure()
        clearInterval(looking)
        setNoticed(false)
        settle()
      }, FOCUS_GAP_MS)
    }
    const onResize = () => {
      if (window.innerWidth !== width) {
        width = window.innerWidth
        fullHeight = window.innerHeight
        // A desk's window is no phone that is turned: whoever zooms or moves its edge types on.
        if (!IS_ANDROID && !hasMouse()) {
          focusedEntry()?.blur()
          window.scrollTo(0, 0)
        }
      }
      if (focusedEntry() || isFrameFocused()) measure()
      else fullHeight = window.innerHeight
    }

    document.addEventListener('focusin', onFocusIn, stop)
    document.addEventListener('focusout', onFocusOut, stop)
    window.addEventListener('resize', onResize, stop)
    window.visualViewport?.addEventListener('resize', onResize, stop)
    window.visualViewport?.addEventListener('scroll', onResize, stop)
    return () => {
      stop.abort()
      clearTimeout(gap)
      clearInterval(looking)
    }
  }, [])

  const isExpected = (hasFocus || noticed) && !hasMouse()
  return { open: isExpected || measured.inset > 0, ...measured }
}
