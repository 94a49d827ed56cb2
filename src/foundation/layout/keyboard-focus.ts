import type { FocusEvent } from 'react'
import { Listeners } from '../state/listeners'

const focusListeners = new Listeners<boolean>()

/** For text fields that know better than the page whether the keyboard is open. */
export const notifyKeyboardFocus = (focused: boolean) => focusListeners.notify(focused)

export const subscribeKeyboardFocus = focusListeners.add

const TEXT_INPUT_TYPES = ['text', 'search', 'email', 'password', 'url', 'tel', 'number']

export function isTextEntryElement(element: Element | null): boolean {
  return (
    element instanceof HTMLTextAreaElement ||
    (element instanceof HTMLElement && element.isContentEditable) ||
    (element instanceof HTMLInputElement && TEXT_INPUT_TYPES.includes(element.type))
  )
}

/** With a mouse there is a keyboard on the desk, and none on the screen. */
export const hasMouse = () => window.matchMedia('(hover: hover) and (pointer: fine)').matches

/** Focus moves from field to field with a gap; the keyboard stays open across it. */
export const FOCUS_GAP_MS = 80

interface FocusHandlers<T> {
  onFocus?: (event: FocusEvent<T>) => void
  onBlur?: (event: FocusEvent<T>) => void
}

/** The focus handlers of a text field that opens the keyboard. */
export function keyboardFocusProps<T>({ onFocus, onBlur }: FocusHandlers<T> = {}) {
  return {
    onFocus(event: FocusEvent<T>) {
      notifyKeyboardFocus(true)
      onFocus?.(event)
    },
    onBlur(event: FocusEvent<T>) {
      setTimeout(() => {
        if (!isTextEntryElement(document.activeElement)) notifyKeyboardFocus(false)
        onBlur?.(event)
      }, FOCUS_GAP_MS)
    },
  }
}
