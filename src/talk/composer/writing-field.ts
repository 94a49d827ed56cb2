import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import type { ComposerMode } from './composer-props'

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
 * The text field takes the focus with it when it closes: keys go on from what stands in its place.
 * After a mouse click the ring there would promise a field to type in.
 */
export function useFocusAfterWriting(
  composer: RefObject<HTMLElement | null>,
  mode: ComposerMode,
): void {
  const lastMode = useRef(mode)
  const isMouseUsed = useMouseUse()
  useLayoutEffect(() => {
    const hasClosed = lastMode.current === 'edit' && mode === 'idle'
    lastMode.current = mode
    if (!hasClosed || isMouseUsed.current || document.activeElement !== document.body) return
    composer.current?.querySelector<HTMLElement>('.m-composer-idle')?.focus({ preventScroll: true })
  }, [composer, mode, isMouseUsed])
}

/** Whether the user did the last thing with a mouse. */
function useMouseUse(): RefObject<boolean> {
  const isMouseUsed = useRef(false)
  useEffect(() => {
    const stop = new AbortController()
    const options = { capture: true, signal: stop.signal }
    const onPress = ({ pointerType }: PointerEvent) => {
      isMouseUsed.current = pointerType === 'mouse'
    }
    const onKey = () => {
      isMouseUsed.current = false
    }
    document.addEventListener('pointerdown', onPress, options)
    document.addEventListener('keydown', onKey, options)
    return () => stop.abort()
  }, [])
  return isMouseUsed
}

const CONTROLS = 'a, button, input, label, select, summary, textarea, [role="button"]'

/**
 * Calls the handler, while there is one, when a tap lands elsewhere on the element's page. Sheets,
 * popovers and toasts lie over the page and belong to whoever opened them.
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
    const onPointerDown = ({ target }: PointerEvent) => {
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
