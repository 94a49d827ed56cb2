import { type ReactNode, useLayoutEffect, useRef } from 'react'

interface SlidingLayerProps {
  /** Asked when it comes and when it goes. */
  slides: { readonly current: boolean }
  children: ReactNode
}

/**
 * Comes in from the right, and slides away again after React has removed it: what it showed is
 * gone by then, so the page itself plays the way out.
 */
export function SlidingLayer({ slides, children }: SlidingLayerProps) {
  const layer = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    const element = layer.current
    const stack = element?.parentElement
    if (!element || !stack) return
    // As last painted: the bar at the foot of the screen may have come back since.
    let height = 0
    const sizes = new ResizeObserver(() => {
      height = element.offsetHeight
    })
    sizes.observe(element)
    // To ask each element at the end would lay out the whole of a long chat, and take seconds.
    const scrolled = new Set<Element>()
    const remember = ({ target }: Event) => {
      if (target instanceof Element) scrolled.add(target)
    }
    element.addEventListener('scroll', remember, { capture: true, passive: true })
    const focusedBefore = document.activeElement
    // The keys and screen readers go on from what has come, and later from where they were.
    if (slides.current && !element.contains(focusedBefore)) element.focus({ preventScroll: true })
    return () => {
      sizes.disconnect()
      element.removeEventListener('scroll', remember, { capture: true })
      const positions = Array.from(
        scrolled,
        (place): ScrollPosition => [place, place.scrollTop, place.scrollLeft],
      )
      queueMicrotask(() => {
        const focusIsLost = document.activeElement === document.body
        if (focusIsLost && focusedBefore instanceof HTMLElement) {
          focusedBefore.focus({ preventScroll: true })
        }
        if (element.isConnected || !stack.isConnected || !slides.current) return
        element.style.height = `${height}px`
        void slideAway(element, stack, positions)
      })
    }
  }, [slides])

  return (
    <div ref={layer} className="m-chat-layer" tabIndex={-1}>
      {children}
    </div>
  )
}

type ScrollPosition = [element: Element, top: number, left: number]

async function slideAway(
  layer: HTMLElement,
  stack: HTMLElement,
  positions: ScrollPosition[],
): Promise<void> {
  // The one that comes instead lies below, where it must not slide as well.
  for (const other of stack.querySelectorAll('.m-chat-layer')) other.classList.add('is-still')
  layer.inert = true
  layer.classList.add('is-leaving')
  // Put back into the page, a frame would load and run again.
  for (const frame of layer.querySelectorAll('iframe')) frame.remove()
  stack.append(layer)
  for (const [element, top, left] of positions) element.scrollTo(left, top)
  await Promise.allSettled(layer.getAnimations().map((animation) => animation.finished))
  layer.remove()
}
