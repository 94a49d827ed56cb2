import { useEffect, useState } from 'react'

/** In a frame: a screen passes in a quarter of a second then. */
const FAST_PX = 60
const CALM_AFTER_MS = 100

const waiting = new Set<() => void>()
let fastAt = Number.NEGATIVE_INFINITY
let isUpwards = false
let timer = 0

const isCalm = () => performance.now() - fastAt >= CALM_AFTER_MS

/** To be told by a list with each of its scroll events. */
export function reportScroll(distance: number): void {
  if (Math.abs(distance) < FAST_PX) return
  fastAt = performance.now()
  isUpwards = distance < 0
  clearTimeout(timer)
  timer = window.setTimeout(() => {
    for (const draw of waiting) draw()
  }, CALM_AFTER_MS)
}

/** Where a list that flies by is bound for. */
export const flight = () => (isCalm() ? null : isUpwards ? 'up' : 'down')

/**
 * False in a row that flies by, until the list has slowed down. All but the text may wait for that: it
 * takes the browser almost as long, and nobody sees it before.
 */
export function useCalmList(): boolean {
  const [isDrawn, setIsDrawn] = useState(isCalm)
  useEffect(() => {
    if (isDrawn) return
    const draw = () => setIsDrawn(true)
    waiting.add(draw)
    // It may have slowed down while the row was being drawn.
    if (isCalm()) draw()
    return () => {
      waiting.delete(draw)
    }
  }, [isDrawn])
  return isDrawn
}
