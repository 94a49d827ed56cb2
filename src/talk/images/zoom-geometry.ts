export interface Point {
  x: number
  y: number
}

/** How far the image is enlarged, and moved from the centre of its stage. */
export interface ZoomTransform extends Point {
  scale: number
}

interface StageSize {
  width: number
  height: number
}

/** Scales down to here are taken for none. */
const NOT_ZOOMED_SCALE = 1.03
/** So far beyond its edge the image can be moved. */
const PAN_MARGIN_PX = 24

const SWIPE_MIN_DISTANCE = 56
const SWIPE_AXIS_RATIO = 1.25
/** A slower swipe has to go further. */
const SLOW_SWIPE_MIN_PX = 90
const FLICK_PX_PER_MS = 0.45
const SHORTEST_SWIPE_MS = 16

export const UNZOOMED: ZoomTransform = { scale: 1, x: 0, y: 0 }

export const isZoomed = (scale: number): boolean => scale > NOT_ZOOMED_SCALE

export const pointDistance = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y)

const pointMidpoint = (a: Point, b: Point): Point => ({
  x: (a.x + b.x) / 2,
  y: (a.y + b.y) / 2,
})

export const clampNumber = (value: number, min: number, max: number): number =>
  Math.min(max, Math.max(min, value))

export function clampPanOffset(offset: Point, scale: number, stage: StageSize): Point {
  if (!isZoomed(scale)) return { x: 0, y: 0 }
  const clampAxis = (value: number, size: number) => {
    const limit = (size * (scale - 1)) / 2 + PAN_MARGIN_PX
    return clampNumber(value, -limit, limit)
  }
  return { x: clampAxis(offset.x, stage.width), y: clampAxis(offset.y, stage.height) }
}

/** Enlarges to a scale so that what lies under the point stays there. */
export function zoomAbout(from: ZoomTransform, scale: number, point: Point): ZoomTransform {
  const growth = scale / Math.max(from.scale, 0.001)
  return {
    scale,
    x: point.x - (point.x - from.x) * growth,
    y: point.y - (point.y - from.y) * growth,
  }
}

/** The image after one or two fingers that held it moved on; they come first and last. */
export function movedByFingers(
  image: ZoomTransform,
  from: readonly Point[],
  to: readonly Point[],
  clampScale: (scale: number) => number,
): ZoomTransform {
  const [first, second] = from
  const [firstNow, secondNow] = to
  if (!first || !firstNow) return image
  if (!second || !secondNow) {
    return { ...image, x: image.x + firstNow.x - first.x, y: image.y + firstNow.y - first.y }
  }
  const growth = pointDistance(firstNow, secondNow) / Math.max(1, pointDistance(first, second))
  const middle = pointMidpoint(first, second)
  const middleNow = pointMidpoint(firstNow, secondNow)
  const zoomed = zoomAbout(image, clampScale(image.scale * growth), middle)
  return { ...zoomed, x: zoomed.x + middleNow.x - middle.x, y: zoomed.y + middleNow.y - middle.y }
}

/** What a finger asks for that travelled so far in so many milliseconds. */
export function swipeMeaning(
  { x, y }: Point,
  elapsed: number,
): 'previous' | 'next' | 'close' | null {
  const along = Math.max(Math.abs(x), Math.abs(y))
  const across = Math.min(Math.abs(x), Math.abs(y))
  const speed = along / Math.max(elapsed, SHORTEST_SWIPE_MS)
  if (along < SWIPE_MIN_DISTANCE || along <= SWIPE_AXIS_RATIO * across) return null
  if (along <= SLOW_SWIPE_MIN_PX && speed <= FLICK_PX_PER_MS) return null
  if (along === Math.abs(x)) return x < 0 ? 'next' : 'previous'
  return y > 0 ? 'close' : null
}
