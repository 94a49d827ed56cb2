import { onSelecting } from '@/foundation/layout/selecting-finger'

/** Marks what reads sideways swipes itself; the desktop viewer leaves those from its edge. */
const SWIPE_OWNER_ATTRIBUTE = 'data-swipe-owner'

const MIN_TRAVEL_PX = 30
const VIEWER_EDGE_PX = 24

type SwipeArea = 'page' | 'viewer'

interface SwipeStart {
  area: SwipeArea
  /** Close enough to the left edge to mean Back. */
  fromEdge: boolean
}

/** Whether a touch may become a swipe that means Back; null when it never does. */
export function swipeStart(
  x: number,
  windowWidth: number,
  owner: string | undefined,
  drawerOpen: boolean,
): SwipeStart | null {
  if (owner === 'viewer') return x < VIEWER_EDGE_PX ? { area: 'viewer', fromEdge: true } : null
  if (owner) return null
  const fromEdge = x <= Math.max(160, windowWidth * 0.4)
  return fromEdge || drawerOpen ? { area: 'page', fromEdge } : null
}

interface Travel {
  left: number
  right: number
  vertical: number
}

export function swipeDirection({ left, right, vertical }: Travel): 'left' | 'right' | null {
  const counts = (distance: number) => distance > MIN_TRAVEL_PX && distance > vertical * 0.9
  if (counts(right)) return 'right'
  return counts(left) ? 'left' : null
}

export interface SwipeActions {
  isDrawerOpen: () => boolean
  closeDrawer: () => void
  /** Inside the desktop viewer only what covers the screen may react. */
  goBack: (area: SwipeArea) => void
}

/** Follows touches on the whole window until the returned function is called. */
export function installEdgeSwipeBack(actions: SwipeActions): () => void {
  const stop = new AbortController()
  const options = { passive: true, signal: stop.signal }
  let current: (SwipeStart & { x: number; y: number; travel: Travel }) | null = null
  const drop = () => {
    current = null
  }

  const onStart = (event: TouchEvent) => {
    current = null
    const [touch, ...others] = event.touches
    if (!touch || others.length > 0) return
    const target = event.target instanceof Element ? event.target : null
    // A dialog stands over the screens: they must not go back below it.
    if (target?.closest('.m-backdrop')) return
    const owner = target?.closest(`[${SWIPE_OWNER_ATTRIBUTE}]`)?.getAttribute(SWIPE_OWNER_ATTRIBUTE)
    const start = swipeStart(
      touch.clientX,
      window.innerWidth,
      owner ?? undefined,
      actions.isDrawerOpen(),
    )
    if (!start) return
    const travel = { left: 0, right: 0, vertical: 0 }
    current = { ...start, x: touch.clientX, y: touch.clientY, travel }
  }

  const onMove = (event: TouchEvent) => {
    const [touch, ...others] = event.touches
    if (!current || !touch || others.length > 0) return
    const { travel } = current
    travel.right = Math.max(travel.right, touch.clientX - current.x)
    travel.left = Math.max(travel.left, current.x - touch.clientX)
    travel.vertical = Math.max(travel.vertical, Math.abs(touch.clientY - current.y))
  }

  const onEnd = () => {
    const swipe = current
    current = null
    if (!swipe) return
    const direction = swipeDirection(swipe.travel)
    if (direction === 'left' && swipe.area === 'page' && actions.isDrawerOpen()) {
      actions.closeDrawer()
    } else if (direction === 'right' && swipe.fromEdge) {
      actions.goBack(swipe.area)
    }
  }

  window.addEventListener('touchstart', onStart, options)
  window.addEventListener('touchmove', onMove, options)
  window.addEventListener('touchend', onEnd, options)
  window.addEventListener('touchcancel', drop, options)
  onSelecting(drop, stop.signal)
  return () => stop.abort()
}
