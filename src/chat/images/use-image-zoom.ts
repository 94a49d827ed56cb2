/*
 * Turns pointer, wheel and button input into the scale and offset of an image on a stage. A
 * gesture runs from the first finger down to the last one up, and moves are worked out from the
 * state stored when a finger last came or went. Changes go through `apply`, which keeps scale and
 * offset within bounds; `settle` also ends the interaction and straightens an unzoomed image. On
 * release a gesture may become a tap, a swipe to another image or a pull that closes.
 */
import { type PointerEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import { useTaps } from './use-taps'
import {
  clampNumber,
  clampPanOffset,
  isZoomed,
  movedByFingers,
  type Point,
  pointDistance,
  swipeMeaning,
  UNZOOMED,
  type ZoomTransform,
  zoomAbout,
} from './zoom-geometry'

const ZOOM_MIN_SCALE = 1
const ZOOM_MAX_SCALE = 4
const BUTTON_STEP = 0.25
const WHEEL_STEP = 0.12
const DOUBLE_TAP_SCALE = 2
const PAN_MOVE_PX = 4
const SWIPE_MOVE_PX = 8

const NO_TRAVEL: Point = { x: 0, y: 0 }

interface ImageZoomOptions {
  /** The image stands unzoomed again whenever this changes. */
  resetKey: unknown
  canNavigate: boolean
  onNavigatePrev: () => void
  onNavigateNext: () => void
  onSingleTap?: () => void
  /** The unzoomed image was pulled down and let go. */
  onPullAway?: () => void
  minScale?: number
  maxScale?: number
}

/** One or more fingers on the stage, from the first touch to the last release. */
interface Gesture {
  /**
   * By pointer id. A Map keeps its order when a value is replaced, so the positions in `from` and
   * the current ones stay paired finger by finger.
   */
  fingers: Map<number, Point>
  /** The fingers, the image and the time when the last of them came or went. */
  from: Point[]
  image: ZoomTransform
  since: number
  hasMoved: boolean
  hadSeveralFingers: boolean
}

/** Lets fingers, mouse and buttons enlarge an image, move it and leaf to others. */
export function useImageZoom(options: ImageZoomOptions) {
  const { resetKey, minScale = ZOOM_MIN_SCALE, maxScale = ZOOM_MAX_SCALE } = options
  const stageRef = useRef<HTMLDivElement>(null)
  const [transform, setTransform] = useState(UNZOOMED)
  const [interacting, setInteracting] = useState(false)
  /** Of the finger that leafs or pulls; under it the image itself keeps its place. */
  const [travel, setTravel] = useState(NO_TRAVEL)
  // Several events may come before the next render.
  const image = useRef(UNZOOMED)
  const gesture = useRef<Gesture>(null)

  const clampScale = (scale: number) => clampNumber(scale, minScale, maxScale)

  function apply(next: ZoomTransform): void {
    const { clientWidth: width = 1, clientHeight: height = 1 } = stageRef.current ?? {}
    const scale = clampScale(next.scale)
    // The ref is written along with the state, so an event that comes before the next render
    // builds on this result and not on the old one.
    image.current = { scale, ...clampPanOffset(next, scale, { width, height }) }
    setTransform(image.current)
  }

  function settle(next: ZoomTransform): void {
    setInteracting(false)
    setTravel(NO_TRAVEL)
    // An image that is not zoomed loses its offset as well.
    apply(isZoomed(next.scale) ? next : UNZOOMED)
  }

  // Limited before `settle` asks whether the image is zoomed. With the default limits, 3.9 plus a
  // button step of 0.25 gives 4.15, which becomes 4.
  const setScale = (scale: number) => settle({ ...image.current, scale: clampScale(scale) })
  const reset = () => settle(UNZOOMED)

  /** From the centre of the stage. */
  function positionOf({ clientX, clientY }: { clientX: number; clientY: number }): Point {
    const {
      left = 0,
      top = 0,
      width = 0,
      height = 0,
    } = stageRef.current?.getBoundingClientRect() ?? {}
    // On a stage 400 px wide whose left edge is at 0, a `clientX` of 300 gives x = 100; points
    // left of the centre are negative.
    return { x: clientX - left - width / 2, y: clientY - top - height / 2 }
  }

  const taps = useTaps({
    onSingleTap: options.onSingleTap,
    onDoubleTap({ x, y }) {
      // The tapped point moves towards the centre.
      if (isZoomed(image.current.scale)) reset()
      else settle({ scale: DOUBLE_TAP_SCALE, x: -x / 2, y: -y / 2 })
    },
  })

  function onPointerDown(event: PointerEvent<HTMLElement>): void {
    if (event.pointerType === 'mouse' && event.button !== 0) return
    // Moves and the release keep arriving here even when the finger leaves the element.
    event.currentTarget.setPointerCapture(event.pointerId)
    taps.hold()
    const fingers = gesture.current?.fingers ?? new Map<number, Point>()
    fingers.set(event.pointerId, positionOf(event))
    // Each new finger starts the measuring afresh from the image as it is now, so a second finger
    // does not make it jump.
    gesture.current = {
      fingers,
      from: [...fingers.values()],
      image: image.current,
      since: event.timeStamp,
      hasMoved: false,
      hadSeveralFingers: fingers.size > 1,
    }
    setTravel(NO_TRAVEL)
    setInteracting(true)
  }

  function onPointerMove(event: PointerEvent<HTMLElement>): void {
    const held = gesture.current
    // A mouse that moves without being pressed has no entry here and is ignored.
    if (!held?.fingers.has(event.pointerId)) return
    held.fingers.set(event.pointerId, positionOf(event))
    const now = [...held.fingers.values()]
    // Worked out from the start of the measuring each time, not added to the last move, so limits
    // met on the way do not pile up as an error.
    apply(movedByFingers(held.image, held.from, now, clampScale))
    if (now.length > 1) return

    const moved = travelOf(held, positionOf(event))
    const isSwipe = !isZoomed(held.image.scale)
    // Once true it stays true, even if the finger returns to its start. A move of 5 px already
    // drags a zoomed image, but on an unzoomed one it can still end as a tap.
    held.hasMoved ||= pointDistance(moved, NO_TRAVEL) > (isSwipe ? SWIPE_MOVE_PX : PAN_MOVE_PX)
    if (isSwipe && held.hasMoved) setTravel(moved)
  }

  function onPointerUp(event: PointerEvent<HTMLElement>): void {
    const held = gesture.current
    // Removes the finger and also tells whether it belonged to the gesture.
    if (!held?.fingers.delete(event.pointerId)) return
    if (held.fingers.size > 0) {
      // The remaining fingers go on from here without a jump. The gesture object is kept, so
      // `hadSeveralFingers` stops the end of a pinch from counting as a tap.
      held.from = [...held.fingers.values()]
      held.image = image.current
      held.since = event.timeStamp
      return
    }
    gesture.current = null
    // This clears the travel on screen; the swipe below is judged from `held`, which still has its
    // starting point.
    settle(image.current)

    const finger = positionOf(event)
    const wasTap = !held.hasMoved && !held.hadSeveralFingers
    if (!wasTap) taps.forget()
    // A cancelled pointer ends the gesture but neither taps, leafs nor closes.
    if (event.type === 'pointercancel') return
    if (wasTap) taps.tap(finger, event.timeStamp)
    else if (held.hasMoved && !isZoomed(held.image.scale)) {
      endSwipe(travelOf(held, finger), event.timeStamp - held.since)
    }
  }

  function endSwipe(moved: Point, elapsed: number): void {
    const meaning = swipeMeaning(moved, elapsed)
    if (meaning === 'close') options.onPullAway?.()
    // Closing is handled above this, so pulling away works even when there is nothing to leaf to.
    if (!options.canNavigate) return
    if (meaning === 'next') options.onNavigateNext()
    if (meaning === 'previous') options.onNavigatePrev()
  }

  // The ref lets the listener be attached once and still run the handler of the latest render.
  const zoomByWheel = useLatest((event: WheelEvent) => {
    event.preventDefault()
    const { scale } = image.current
    // Scrolling down shrinks. With the default limits, 1.1 goes to 0.98, which is raised to 1.
    const next = clampScale(scale + (event.deltaY > 0 ? -WHEEL_STEP : WHEEL_STEP))
    if (!isZoomed(next)) return reset()
    // Turns the transition off so that the image follows the wheel directly; the next `settle`
    // turns it on again.
    setInteracting(true)
    apply(zoomAbout(image.current, next, positionOf(event)))
  })
  // React's own wheel handlers can't keep the page from zooming along.
  useEffect(() => {
    const stage = stageRef.current
    const onWheel = (event: WheelEvent) => zoomByWheel.current(event)
    stage?.addEventListener('wheel', onWheel, { passive: false })
    return () => stage?.removeEventListener('wheel', onWheel)
  }, [zoomByWheel])

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key alone says when
  useLayoutEffect(reset, [resetKey])

  return {
    transform,
    interacting,
    travel,
    zoomIn: () => setScale(image.current.scale + BUTTON_STEP),
    zoomOut: () => setScale(image.current.scale - BUTTON_STEP),
    reset,
    stageRef,
    stageProps: { onPointerDown, onPointerMove, onPointerUp, onPointerCancel: onPointerUp },
    imageStyle: {
      transform: `translate(${transform.x}px, ${transform.y}px) scale(${transform.scale})`,
      transition: interacting ? 'none' : 'transform 0.16s ease-out',
      touchAction: 'none',
      userSelect: 'none',
    } as const,
  }
}

const travelOf = ({ from: [first = NO_TRAVEL] }: Gesture, finger: Point): Point => ({
  x: finger.x - first.x,
  y: finger.y - first.y,
})
