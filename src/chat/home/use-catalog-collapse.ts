import { type RefCallback, type RefObject, useMemo, useRef, useState } from 'react'

/** Less than this in sight is as good as nothing. */
const SLIVER_PX = 2

export interface CatalogCollapse {
  scroller: RefObject<HTMLDivElement | null>
  catalog: RefCallback<HTMLDivElement>
  isCollapsed: boolean
  toggle: () => void
  onScroll: () => void
}

/**
 * The catalog scrolls away with the list below it, and comes back as soon as the user scrolls up,
 * wherever in the list that is. The page itself does the first; `--m-catalog-held` is how much of
 * the catalog is in sight beyond that.
 */
export function useCatalogCollapse(): CatalogCollapse {
  const scroller = useRef<HTMLDivElement>(null)
  const [isCollapsed, setIsCollapsed] = useState(false)

  const actions = useMemo(() => {
    let greatest = 0
    let shown = 0
    let lastTop = 0

    function show(height: number, isAnimated = false): void {
      const page = scroller.current
      if (!page) return
      shown = Math.max(0, Math.min(greatest, height))
      const inFlow = greatest - page.scrollTop
      page.classList.toggle('is-animated', isAnimated)
      page.style.setProperty('--m-catalog-held', `${shown > inFlow ? shown : 0}px`)
      setIsCollapsed(greatest > 0 && shown <= SLIVER_PX)
    }

    function measure(catalog: HTMLElement): void {
      const wasFull = shown === greatest
      greatest = catalog.offsetHeight
      scroller.current?.style.setProperty('--m-catalog-height', `${greatest}px`)
      show(wasFull || lastTop <= 0 ? greatest : shown)
    }

    return {
      catalog(element: HTMLDivElement | null) {
        if (!element) return
        const observer = new ResizeObserver(() => measure(element))
        observer.observe(element)
        return () => observer.disconnect()
      },

      onScroll() {
        const top = scroller.current?.scrollTop ?? 0
        const isAtTop = top <= 0
        show(isAtTop ? greatest : shown - (top - lastTop))
        if (isAtTop) scroller.current?.classList.remove('is-folded')
        lastTop = top
      },

      toggle() {
        const page = scroller.current
        if (!page) return
        const height = shown > SLIVER_PX ? 0 : greatest
        if (page.scrollTop > greatest) {
          show(height, true)
        } else {
          // A short list gets room to scroll, or the catalog could not leave.
          page.classList.add('is-folded')
          page.scrollTo({ top: greatest - height, behavior: 'smooth' })
        }
      },
    }
  }, [])

  return { scroller, isCollapsed, ...actions }
}
