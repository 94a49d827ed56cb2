import { type RefObject, useEffect } from 'react'

/** Scrolls to the field in use when the keyboard has taken its share of the page. */
export function useFieldInSight(page: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = page.current
    if (!element) return
    const observer = new ResizeObserver(() => {
      const field = document.activeElement
      if (element.contains(field)) field?.scrollIntoView({ block: 'nearest' })
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [page])
}
