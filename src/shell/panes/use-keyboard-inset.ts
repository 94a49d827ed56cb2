import { useEffect, useState } from 'react'
import {
  FOCUS_GAP_MS,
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

/** With a mouse there is a keyboard on the desk, and none on the screen. */
const HAS_MOUSE_QUERY = '(hover: hover) and (pointer: fine)'

const CLOSED = { inset: 0, covered: 0 }

const focusedEntry = () => {
  const element = document.activeElement
  return isTextEntryElement(element) && element instanceof HTMLElement ? element : null
}

/** Its page may hold a text field, which nobody here can see. */
const isFrameFocused = () => document.activeElement instanceof HTMLIFrameElement

function coveredByKeyboard(): number {
  const area = window.visualViewport
  return area ? Math.max(0, window.innerHeight - area.height - area.offsetTop) : 0
}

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
    const stop = new AbortController()

    const measure = () => {
      const covered = coveredByKeyboard()
      const inset = Math.max(covered, fullHeight - window.innerHeight)
      const isOpen = inset >= KEYBOARD_MIN_INSET_PX
      setMeasured(isOpen ? { inset, covered } : CLOSED)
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
      if (!focusedEntry()) return
      setHasFocus(true)
      fullHeight = Math.max(fullHeight, window.innerHeight)
      measure()
    }
    const onFocusOut = () => {
      clearTimeout(gap)
      gap = setTimeout(() => {
        const entry = focusedEntry()
        setHasFocus(entry !== null)
        if (entry) measure()
        else settle()
      }, FOCUS_GAP_MS)
    }
    const onResize = () => {
      if (window.innerWidth !== width) {
        width = window.innerWidth
        fullHeight = window.innerHeight
        if (!IS_ANDROID) {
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
    }
  }, [])

  const isExpected = (hasFocus || noticed) && !window.matchMedia(HAS_MOUSE_QUERY).matches
  return { open: isExpected || measured.inset > 0, ...measured }
}
