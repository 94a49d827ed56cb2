import { type PointerEvent, useLayoutEffect, useRef, useState } from 'react'
import { useTaps } from './use-taps'
import { positionOn, useZoomedImage } from './use-zoomed-image'
import {
  isZoomed,
  movedByFingers,
  type Point,
  pointDistance,
  swipeMeaning,
  UNZOOMED,
  type ZoomTransform,
} from './zoom-geometry'

const ZOOM_MIN_SCALE = 1
const ZOOM_MAX_SCALE = 4
const BUTTON_STEP = 0.25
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
  const image = useZoomedImage(stageRef, minScale, maxScale)
  const { latest, transform, interacting } = image
  const { travel, endTravel, stageProps } = useFingers(image, options)

  function settle(next: ZoomTransform): void {
    endTravel()
    image.settle(next)
  }
  const zoomBy = (step: number) => {
    const scale = image.clampScale(latest.current.scale + step)
    settle({ ...latest.current, scale })
  }
  const reset = () => settle(UNZOOMED)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key alone says when
  useLayoutEffect(reset, [resetKey])

  return {
    transform,
    interacting,
    travel,
    zoomIn: () => zoomBy(BUTTON_STEP),
    zoomOut: () => zoomBy(-BUTTON_STEP),
    reset,
    stageRef,
    stageProps,
    imageStyle: {
      transform: `translate(${transform.x}px, ${transform.y}px) scale(${transform.scale})`,
      transition: interacting ? 'none' : 'transform 0.16s ease-out',
      touchAction: 'none',
      userSelect: 'none',
    } as const,
  }
}

/** What fingers on the stage do: they tap, move the image, or leaf and pull it away. */
function useFingers(image: ReturnType<typeof useZoomedImage>, options: ImageZoomOptions) {
  const { latest } = image
  /** Of the finger that leafs or pulls; under it the image itself keeps its place. */
  const [travel, setTravel] = useState(NO_TRAVEL)
  const gesture = useRef<Gesture>(null)
  const endTravel = () => setTravel(NO_TRAVEL)

  const taps = useTaps({
    onSingleTap: options.onSingleTap,
    onDoubleTap({ x, y }) {
      // The tapped point moves towards the centre.
      const enlarged = { scale: DOUBLE_TAP_SCALE, x: -x / 2, y: -y / 2 }
      image.settle(isZoomed(latest.current.scale) ? UNZOOMED : enlarged)
    },
  })

  function onPointerDown(event: PointerEvent<HTMLElement>): void {
    const { currentTarget: stage, pointerId, timeStamp } = event
    if (event.pointerType === 'mouse' && event.button !== 0) return
    stage.setPointerCapture(pointerId)
    taps.hold()
    const fingers = gesture.current?.fingers ?? new Map<number, Point>()
    fingers.set(pointerId, positionOn(stage, event))
    gesture.current = {
      fingers,
      from: [...fingers.values()],
      image: latest.current,
      since: timeStamp,
      hasMoved: false,
      hadSeveralFingers: fingers.size > 1,
    }
    endTravel()
    image.follow(latest.current)
  }

  function onPointerMove(event: PointerEvent<HTMLElement>): void {
    const held = gesture.current
    if (!held?.fingers.has(event.pointerId)) return
    const finger = positionOn(event.currentTarget, event)
    held.fingers.set(event.pointerId, finger)
    const now = [...held.fingers.values()]
    image.follow(movedByFingers(held.image, held.from, now, image.clampScale))
    if (now.length > 1) return

    const moved = travelOf(held, finger)
    const isSwipe = !isZoomed(held.image.scale)
    held.hasMoved ||= pointDistance(moved, NO_TRAVEL) > (isSwipe ? SWIPE_MOVE_PX : PAN_MOVE_PX)
    if (isSwipe && held.hasMoved) setTravel(moved)
  }

  function onPointerUp(event: PointerEvent<HTMLElement>): void {
    const held = gesture.current
    if (!held?.fingers.delete(event.pointerId)) return
    if (held.fingers.size > 0) {
      held.from = [...held.fingers.values()]
      held.image = latest.current
      held.since = event.timeStamp
      return
    }
    gesture.current = null
    endTravel()
    image.settle(latest.current)

    const finger = positionOn(event.currentTarget, event)
    const wasTap = !held.hasMoved && !held.hadSeveralFingers
    if (!wasTap) taps.forget()
    if (event.type === 'pointercancel') return
    if (wasTap) taps.tap(finger, event.timeStamp)
    else if (held.hasMoved && !isZoomed(held.image.scale)) {
      endSwipe(travelOf(held, finger), event.timeStamp - held.since)
    }
  }

  function endSwipe(moved: Point, elapsed: number): void {
    const meaning = swipeMeaning(moved, elapsed)
    if (meaning === 'close') options.onPullAway?.()
    if (!options.canNavigate) return
    if (meaning === 'next') options.onNavigateNext()
    if (meaning === 'previous') options.onNavigatePrev()
  }

  return {
    travel,
    endTravel,
    stageProps: { onPointerDown, onPointerMove, onPointerUp, onPointerCancel: onPointerUp },
  }
}

const travelOf = ({ from: [first = NO_TRAVEL] }: Gesture, finger: Point): Point => ({
  x: finger.x - first.x,
  y: finger.y - first.y,
})
