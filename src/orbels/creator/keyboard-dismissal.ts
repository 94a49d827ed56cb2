import type { MouseEvent, PointerEvent } from 'react'
import { isTextEntryElement } from '@/foundation/layout/keyboard-focus'

const CONTROLS = 'button, label, select, a, summary, input, textarea'

function closeKeyboard(tapped: EventTarget): void {
  const field = document.activeElement
  if (!(field instanceof HTMLElement) || !isTextEntryElement(field)) return
  // A tap from one field to the next keeps the keyboard open.
  if (tapped instanceof Element && isTextEntryElement(tapped)) return
  field.blur()
}

/**
 * A tap beside the text fields closes the keyboard. When it meets a control, it waits for the
 * click: the dialog moves as the keyboard goes, and the finger would lift beside the control.
 */
export const keyboardDismissal = {
  onPointerDown({ target }: PointerEvent) {
    if (target instanceof Element && !target.closest(CONTROLS)) closeKeyboard(target)
  },
  // Before the control acts, for it may move the focus itself.
  onClickCapture: ({ target }: MouseEvent) => closeKeyboard(target),
}
