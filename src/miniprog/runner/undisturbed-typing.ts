import { type RefObject, useEffect } from 'react'
import { FOCUS_GAP_MS, isTextEntryElement } from '@/foundation/layout/keyboard-focus'

/**
 * A page can take the focus at any time, also while its frame is inert or can't be seen: then it would
 * read what the user types into the app, such as a secret. It can't while its frame has no place in the
 * layout, and so the frame has none as long as a text field of the app is in use, and from the start
 * where fields are at hand. The page goes on, and has its size and place again afterwards.
 */
export function useUndisturbedTyping(
  frame: RefObject<HTMLIFrameElement | null>,
  hasFieldsAtHand: boolean,
): void {
  useEffect(() => {
    const element = frame.current
    if (!element) return
    const stop = new AbortController()
    let field: HTMLElement | null = null
    const update = () => {
      element.style.display = hasFieldsAtHand || field ? 'none' : ''
    }

    const begin = ({ target }: FocusEvent) => {
      if (!(target instanceof HTMLElement) || !isTextEntryElement(target)) return
      field = target
      update()
    }
    const end = () =>
      setTimeout(() => {
        if (stop.signal.aborted || isTextEntryElement(document.activeElement)) return
        field = null
        update()
      }, FOCUS_GAP_MS)
    // The page was a moment faster. The browser moves the keys back only after this event.
    const takeBack = () => {
      if (!field || document.activeElement !== element) return
      setTimeout(() => {
        window.focus()
        field?.focus()
      })
    }

    update()
    document.addEventListener('focusin', begin, stop)
    document.addEventListener('focusout', end, stop)
    window.addEventListener('blur', takeBack, stop)
    return () => stop.abort()
  }, [frame, hasFieldsAtHand])
}
