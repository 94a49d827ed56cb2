import { flushSync } from 'react-dom'

interface Waiting {
  element: Element
  draw: () => void
}

/** So much beyond the window counts as visible: the next flick of the finger shows it. */
const NEAR_PX = 400
/**
 * What is out of sight is drawn in turns of this length, with room for input between them. A piece that is
 * begun is ended, which may take several times as long.
 */
const TURN_MS = 8

const waiting = new Set<Waiting>()
let isLookPlanned = false
let isTurnPlanned = false

/**
 * Draws what the user sees before the browser paints, and the rest little by little, the nearest
 * first. Returns how to call it off.
 */
export function drawBeforeSeen(element: Element, draw: () => void): () => void {
  if (!isLookPlanned) {
    isLookPlanned = true
    // By then all that this commit brought is in place and scrolled to where it belongs.
    queueMicrotask(drawVisible)
  }
  return enqueue({ element, draw })
}

/** Draws all little by little, the nearest first. Returns how to call it off. */
export function drawSoon(element: Element, draw: () => void): () => void {
  const callOff = enqueue({ element, draw })
  planNextTurn()
  return callOff
}

function enqueue(entry: Waiting): () => void {
  waiting.add(entry)
  return () => waiting.delete(entry)
}

/** How far above or below the window an element is; 0 when it is near enough to be seen. */
function distanceOf({ element }: Waiting): number {
  // Not by its width: in a bubble, which is as wide as its text, it has none before it is drawn.
  const [box] = element.getClientRects()
  if (!box) return Infinity
  const { top, bottom } = box
  return Math.max(0, -NEAR_PX - bottom, top - NEAR_PX - window.innerHeight)
}

function drawVisible(): void {
  isLookPlanned = false
  for (;;) {
    const visible = [...waiting].filter((entry) => distanceOf(entry) === 0)
    if (visible.length === 0) break
    flushSync(() => visible.forEach(drawEntry))
  }
  planNextTurn()
}

function drawEntry(entry: Waiting): void {
  waiting.delete(entry)
  entry.draw()
}

function planNextTurn(): void {
  if (isTurnPlanned || waiting.size === 0) return
  isTurnPlanned = true
  // Lists settle after each frame: between two of them they would take a shrunk text for scrolling.
  requestAnimationFrame(takeTurn)
}

function takeTurn(): void {
  isTurnPlanned = false
  const end = performance.now() + TURN_MS
  const byDistance = [...waiting]
    .map((entry) => ({ entry, distance: distanceOf(entry) }))
    .sort((a, b) => a.distance - b.distance)
  for (const { entry } of byDistance) {
    if (waiting.has(entry)) flushSync(() => drawEntry(entry))
    if (performance.now() > end) break
  }
  planNextTurn()
}
