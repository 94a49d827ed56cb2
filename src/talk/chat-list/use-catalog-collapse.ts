import { type RefCallback, type RefObject, useMemo, useRef, useState } from 'react'

/** Less than this in sight is as good as nothing. */
const SLIVER_PX = 2

interface CatalogCollapse {
  /** The page, which scrolls with the catalog and the list below it. */
  scroller: RefObject<HTMLDivElement | null>
  catalog: RefCallback<HTMLDivElement>
  /** Stands below the catalog, and follows it. */
  listHeading: RefObject<HTMLDivElement | null>
  isCollapsed: boolean
  toggle: () => void
  /** For another list in the place of this one. */
  showListStart: () => void
  onScroll: () => void
}

/**
 * The catalog scrolls away with the list below it, and comes back as soon as the user scrolls up,
 * wherever in the list that is. The browser does the first by itself; only how much of the catalog
 * is held in sight beyond that is set here.
 */
export function useCatalogCollapse(): CatalogCollapse {
  const scroller = useRef<HTMLDivElement>(null)
  const listHeading = useRef<HTMLDivElement>(null)
  const [isCollapsed, setIsCollapsed] = useState(false)

  const actions = useMemo(() => {
    let catalog: HTMLElement | null = null
    let greatest = 0
    let shown = 0
    let lastTop = 0

    function show(height: number, isAnimated = false): void {
      const page = scroller.current
      if (!page) return
      shown = Math.max(0, Math.min(greatest, height))
      const inFlow = greatest - page.scrollTop
      const held = shown > inFlow ? shown : 0
      stick(catalog, held - greatest, isAnimated)
      stick(listHeading.current, held, isAnimated)
      setIsCollapsed(greatest > 0 && shown <= SLIVER_PX)
    }

    return {
      catalog(element: HTMLDivElement | null) {
        if (!element) return
        catalog = element
        const observer = new ResizeObserver(() => {
          const isHidden = element.offsetHeight === 0
          if (isHidden) return
          const isWhole = shown === greatest
          greatest = element.offsetHeight
          scroller.current?.style.setProperty('--m-catalog-height', `${greatest}px`)
          show(isWhole ? greatest : shown)
        })
        observer.observe(element)
        return () => {
          observer.disconnect()
          catalog = null
          greatest = 0
          listHeading.current?.style.removeProperty('top')
        }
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
          page.classList.add('is-folded')
          page.scrollTo({ top: greatest - height, behavior: 'smooth' })
        }
      },

      showListStart() {
        const page = scroller.current
        if (!page || lastTop <= 0) return
        page.classList.add('is-folded')
        lastTop = Math.min(lastTop, greatest - shown)
        page.scrollTop = lastTop
      },
    }
  }, [])

  return { scroller, listHeading, isCollapsed, ...actions }
}

/** Holds an element so far below the heading that always stays at the top. */
function stick(element: HTMLElement | null, distance: number, isAnimated: boolean): void {
  if (!element) return
  element.style.top = `calc(var(--m-touch) + ${distance}px)`
  element.classList.toggle('is-gliding', isAnimated)
}
