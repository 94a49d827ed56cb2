import { type RefObject, useEffect } from 'react'
import { useLatest } from '@/foundation/async/use-latest'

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
