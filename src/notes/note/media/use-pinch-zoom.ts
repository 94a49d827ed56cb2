import { useEffect, useRef, useState } from 'react'

const MAX_ZOOM = 4
/** The pages are drawn anew, and sharp, once the fingers rest. */
const SETTLE_MS = 150

/**
 * For pages as wide as the element that scrolls them: two fingers, or the wheel with Ctrl held,
 * make them wider, around the point between the fingers.
 */
export function usePinchZoom() {
  const scroller = useRef<HTMLDivElement>(null)
  const [baseWidth, setBaseWidth] = useState(0)
  const [zoom, setZoom] = useState(1)

  useEffect(() => {
    const element = scroller.current
    if (!element) return
    const sizes = new ResizeObserver(() => setBaseWidth(element.clientWidth))
    sizes.observe(element)
    return () => sizes.disconnect()
  }, [])

  useEffect(() => {
    const element = scroller.current
    if (!element) return
    const owner = new AbortController()
    let settling: ReturnType<typeof setTimeout> | undefined
    let current = zoom
    let pinch: { distance: number; zoom: number } | null = null

    const zoomTo = (wanted: number, x: number, y: number) => {
      const next = Math.min(MAX_ZOOM, Math.max(1, wanted))
      const factor = next / current
      if (factor === 1) return
      const { left, top } = element.getBoundingClientRect()
      const [atX, atY] = [x - left, y - top]
      const place = [
        (element.scrollLeft + atX) * factor - atX,
        (element.scrollTop + atY) * factor - atY,
      ]
      current = next
      element.style.setProperty('--m-pdf-stretch', String(next / zoom))
      element.scrollTo(place[0] ?? 0, place[1] ?? 0)
      clearTimeout(settling)
      settling = setTimeout(() => setZoom(next), SETTLE_MS)
    }

    const onTouchMove = (event: TouchEvent) => {
      const [a, b] = event.touches
      if (!a || !b) return
      event.preventDefault()
      const distance = Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY)
      pinch ??= { distance, zoom: current }
      const wanted = (pinch.zoom * distance) / pinch.distance
      zoomTo(wanted, (a.clientX + b.clientX) / 2, (a.clientY + b.clientY) / 2)
    }
    const onWheel = (event: WheelEvent) => {
      if (!event.ctrlKey) return
      event.preventDefault()
      zoomTo(current * Math.exp(-event.deltaY / 200), event.clientX, event.clientY)
    }
    const onTouchEnd = () => {
      pinch = null
    }
    element.addEventListener('touchmove', onTouchMove, { passive: false, signal: owner.signal })
    element.addEventListener('touchend', onTouchEnd, owner)
    element.addEventListener('wheel', onWheel, { passive: false, signal: owner.signal })
    element.style.setProperty('--m-pdf-stretch', '1')
    return () => {
      owner.abort()
      clearTimeout(settling)
    }
  }, [zoom])

  return { scroller, width: Math.floor(baseWidth * zoom) }
}
