import { type RefObject, useEffect } from 'react'
import { useLatest } from '@/foundation/async/use-latest'

/**
 * What the open panel covers is out of reach for keys and screen readers as well. Escape closes it,
 * and the focus returns to where it was.
 */
export function useCoveringPanel(
  ref: RefObject<HTMLElement | null>,
  isCovering: boolean,
  close: () => void,
): void {
  const latestClose = useLatest(close)
  useEffect(() => {
    const panel = ref.current
    if (!panel || !isCovering) return
    const before = document.activeElement
    const covered = [...(panel.parentElement?.children ?? [])].filter(
      (element): element is HTMLElement =>
        element instanceof HTMLElement && element !== panel && !element.ariaHidden,
    )
    for (const element of covered) element.inert = true
    panel.focus({ preventScroll: true })

    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !event.defaultPrevented) latestClose.current()
    }
    panel.addEventListener('keydown', closeOnEscape)
    return () => {
      panel.removeEventListener('keydown', closeOnEscape)
      for (const element of covered) element.inert = false
      const isFocusHere = panel.contains(document.activeElement)
      const isFocusLost = document.activeElement === document.body
      if ((isFocusHere || isFocusLost) && before instanceof HTMLElement) {
        before.focus({ preventScroll: true })
      }
    }
  }, [ref, isCovering, latestClose])
}
