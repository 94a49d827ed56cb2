import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import { hasMouse, isTextEntryElement } from '@/foundation/layout/keyboard-focus'
import type { ChatComposerProps } from './composer-props'

const MAX_HEIGHT_PX = 128

/** Makes the field as high as its text. From some height on it scrolls, and shows whole lines. */
export function autoGrowTextarea(field: HTMLTextAreaElement, maxHeight = MAX_HEIGHT_PX): void {
  const style = getComputedStyle(field)
  const lineHeight = Number.parseFloat(style.lineHeight)
  const padding = Number.parseFloat(style.paddingTop) + Number.parseFloat(style.paddingBottom)
  const excess = (maxHeight - padding) % lineHeight
  field.style.height = 'auto'
  field.style.height = `${Math.min(field.scrollHeight, maxHeight - excess)}px`
}

/**
 * Whoever sends by a key or a mouse writes on in the same field, unless the reply must come first. After a
 * tap it stays closed, or a phone's keyboard would cover the reply; the focus goes to what stands there.
 */
export function useFocusAfterWriting(
  composer: RefObject<HTMLElement | null>,
  { mode, allowInputWhileRunning, onOpenEdit }: ChatComposerProps,
): void {
  const lastMode = useRef(mode)
  const isAtDesk = useDesk()
  useLayoutEffect(() => {
    const hasClosed = lastMode.current === 'edit' && mode === 'idle'
    lastMode.current = mode
    if (!hasClosed) return
    const { activeElement } = document
    if (isAtDesk.current) {
      // "Send" takes no focus: that may still be on what was pressed in the chat before.
      const mayOpen = allowInputWhileRunning && !isTextEntryElement(activeElement)
      // React opens no field while it still closes one.
      if (mayOpen) queueMicrotask(onOpenEdit)
    } else if (activeElement === document.body) {
      composer.current
        ?.querySelector<HTMLElement>('.m-composer-idle')
        ?.focus({ preventScroll: true })
    }
  }, [composer, mode, allowInputWhileRunning, onOpenEdit, isAtDesk])
}

/**
 * Whether the user did the last thing by a mouse or a key that they have before them. A phone's screen
 * reader presses like a mouse, and the phone's own keyboard tells of letters, but never of these two keys.
 */
function useDesk(): RefObject<boolean> {
  const isAtDesk = useRef(false)
  useEffect(() => {
    const stop = new AbortController()
    const options = { capture: true, signal: stop.signal }
    const onPress = ({ pointerType }: PointerEvent) => {
      isAtDesk.current = pointerType === 'mouse' && hasMouse()
    }
    const onKey = ({ ctrlKey, metaKey }: KeyboardEvent) => {
      if (ctrlKey || metaKey || hasMouse()) isAtDesk.current = true
    }
    document.addEventListener('pointerdown', onPress, options)
    document.addEventListener('keydown', onKey, options)
    return () => stop.abort()
  }, [])
  return isAtDesk
}

const CONTROLS = 'a, button, input, label, select, summary, textarea, [role="button"]'

/**
 * Calls the handler, while there is one, when a tap lands elsewhere on the element's page. Sheets,
 * popovers and toasts lie over the page and belong to whoever opened them. A desk's mouse leaves the
 * element as it is: the text that it selects would move away.
 */
export function useTapOutside(
  ref: RefObject<HTMLElement | null>,
  handler: (() => void) | null,
): void {
  const latest = useLatest(handler)
  const listens = handler !== null

  useEffect(() => {
    if (!listens) return
    const leave = () => latest.current?.()
    const onPointerDown = ({ target, pointerType }: PointerEvent) => {
      if (pointerType === 'mouse' && hasMouse()) return
      const page = ref.current?.closest('body > *')
      if (!(target instanceof Element) || !page?.contains(target)) return
      if (ref.current?.contains(target)) return
      const control = target.closest(CONTROLS)
      if (!control) return leave()
      // What is pressed must not move away under the finger, and may lead back to the element.
      const leaveUnlessFocused = () =>
        setTimeout(() => ref.current?.contains(document.activeElement) || leave())
      control.addEventListener('click', leaveUnlessFocused, { once: true })
    }
    document.addEventListener('pointerdown', onPointerDown, true)
    return () => document.removeEventListener('pointerdown', onPointerDown, true)
  }, [ref, listens, latest])
}
