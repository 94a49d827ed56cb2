import { type MouseEvent, type PointerEvent, useEffect, useRef, useState } from 'react'

const AXIS_DECISION_PX = 6
const OPEN_FROM_SHARE = 0.4
export const SWIPE_ROW_LONG_PRESS_MS = 500
/** The click that some phones send after a long press has come by then. */
const LATE_CLICK_MS = 50

type Timer = ReturnType<typeof setTimeout>

interface Drag {
  pointerId: number
  x: number
  y: number
  offsetAtStart: number
  /** Where the finger holds the row; the event that ends a drag need not say where that was. */
  offset: number
  horizontal: boolean
}

interface SwipeGestureOptions {
  open: boolean
  onOpenChange: (open: boolean) => void
  openOnLongPress: boolean
  /** How far the row slides to the left when it is open. */
  openWidth: () => number
}

/** Opens and closes a row that slides aside under the finger. */
export function useSwipeGesture({
  open,
  onOpenChange,
  openOnLongPress,
  openWidth,
}: SwipeGestureOptions) {
  const [draggedOffset, setDraggedOffset] = useState<number | null>(null)
  const drag = useRef<Drag>(undefined)
  const longPress = useRef<Timer>(undefined)
  const strayClick = useStrayClick()
  useEffect(() => () => clearTimeout(longPress.current), [])

  const start = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0 || drag.current) return
    strayClick.forget()
    const offset = open ? -openWidth() : 0
    drag.current = {
      pointerId: event.pointerId,
      x: event.clientX,
      y: event.clientY,
      offsetAtStart: offset,
      offset,
      horizontal: false,
    }
    if (!openOnLongPress || open) return
    longPress.current = setTimeout(() => {
      drag.current = undefined
      strayClick.expect()
      navigator.vibrate?.(10)
      onOpenChange(true)
    }, SWIPE_ROW_LONG_PRESS_MS)
  }

  const stop = () => {
    clearTimeout(longPress.current)
    drag.current = undefined
    setDraggedOffset(null)
  }

  const move = (event: PointerEvent<HTMLElement>) => {
    const current = drag.current
    if (current?.pointerId !== event.pointerId) return
    const dx = event.clientX - current.x
    const dy = event.clientY - current.y
    if (!current.horizontal) {
      if (Math.max(Math.abs(dx), Math.abs(dy)) < AXIS_DECISION_PX) return
      if (Math.abs(dx) <= Math.abs(dy)) return stop()
      clearTimeout(longPress.current)
      current.horizontal = true
      strayClick.expect()
      // Not before: the content's own buttons would lose their clicks.
      event.currentTarget.setPointerCapture(event.pointerId)
    }
    event.preventDefault()
    current.offset = Math.min(0, Math.max(-openWidth(), current.offsetAtStart + dx))
    setDraggedOffset(current.offset)
  }

  const finish = (event: PointerEvent<HTMLElement>) => {
    strayClick.forgetSoon()
    const current = drag.current
    if (current?.pointerId !== event.pointerId) return
    if (current.horizontal) onOpenChange(current.offset < -OPEN_FROM_SHARE * openWidth())
    stop()
  }

  return {
    /** Where the finger holds the row; null while it lies still. */
    draggedOffset,
    /** For the part that slides. */
    pointerHandlers: {
      onPointerDown: start,
      onPointerMove: move,
      onPointerUp: finish,
      onPointerCancel: finish,
      onPointerLeave: finish,
    },
    /** For all of the row: after a long press the finger lies on what it uncovered. */
    swallowStrayClick: strayClick.swallow,
  }
}

/** The click that ends a drag or a long press is not meant for what lies below the finger. */
function useStrayClick() {
  const isExpected = useRef(false)
  const forgetting = useRef<Timer>(undefined)
  useEffect(() => () => clearTimeout(forgetting.current), [])

  const forget = () => {
    clearTimeout(forgetting.current)
    isExpected.current = false
  }
  return {
    expect() {
      isExpected.current = true
    },
    forget,
    forgetSoon() {
      clearTimeout(forgetting.current)
      forgetting.current = setTimeout(forget, LATE_CLICK_MS)
    },
    swallow(event: MouseEvent) {
      if (!isExpected.current) return
      event.stopPropagation()
      event.preventDefault()
      forget()
    },
  }
}
