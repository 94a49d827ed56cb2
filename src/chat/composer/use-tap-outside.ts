import { type RefObject, useEffect } from 'react'
import { useLatest } from '@/foundation/async/use-latest'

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
    const onPointerDown = ({ target }: PointerEvent) => {
      const page = ref.current?.closest('body > *')
      const isOnPage = target instanceof Node && page?.contains(target)
      if (isOnPage && !ref.current?.contains(target)) latest.current?.()
    }
    document.addEventListener('pointerdown', onPointerDown, true)
    return () => document.removeEventListener('pointerdown', onPointerDown, true)
  }, [ref, listens, latest])
}
