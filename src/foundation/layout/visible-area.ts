import { type RefObject, useLayoutEffect } from 'react'

/** Tells the element's styles which part of the window the keyboard leaves free. */
export function useVisibleArea(ref: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const viewport = window.visualViewport
    if (!viewport) return
    const measure = () => {
      // Zoomed in, the user looks at a part of the page on purpose.
      if (viewport.scale > 1) return
      ref.current?.style.setProperty('--m-visible-top', `${viewport.offsetTop}px`)
      ref.current?.style.setProperty('--m-visible-height', `${viewport.height}px`)
    }
    measure()
    viewport.addEventListener('resize', measure)
    viewport.addEventListener('scroll', measure)
    return () => {
      viewport.removeEventListener('resize', measure)
      viewport.removeEventListener('scroll', measure)
    }
  }, [ref])
}
