import { type PointerEvent, useRef, useState } from 'react'
import { awaitLongPress, swallowTap } from '../layout/long-press'

const AXIS_DECISION_PX = 6
const OPEN_FROM_SHARE = 0.4
export const SWIPE_ROW_LONG_PRESS_MS = 500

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

  const start = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0 || drag.current) return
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
    awaitLongPress(event.nativeEvent, {
      afterMs: SWIPE_ROW_LONG_PRESS_MS,
      // One pixel more begins a drag.
      tolerancePx: AXIS_DECISION_PX - 1,
      onLongPress() {
        drag.current = undefined
        navigator.vibrate?.(10)
        onOpenChange(true)
      },
    })
  }

  const stop = () => {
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
      current.horizontal = true
      swallowTap(event.nativeEvent)
      // Not before: the content's own buttons would lose their clicks.
      event.currentTarget.setPointerCapture(event.pointerId)
    }
    event.preventDefault()
    current.offset = Math.min(0, Math.max(-openWidth(), current.offsetAtStart + dx))
    setDraggedOffset(current.offset)
  }

  const finish = (event: PointerEvent<HTMLElement>) => {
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
  }
}
