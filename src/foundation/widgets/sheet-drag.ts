import { type PointerEvent, type RefObject, useRef } from 'react'

const CLOSE_DISTANCE_PX = 96
const FLICK_PX_PER_MS = 0.6

/** Handlers for the head of a sheet that the finger can pull down to close it. */
export function useSheetDrag(sheet: RefObject<HTMLElement | null>, close: () => void) {
  const start = useRef<{ pointerId: number; y: number; time: number }>(undefined)

  const moveTo = (offset: number, transition: string) => {
    if (!sheet.current) return
    sheet.current.style.transition = transition
    sheet.current.style.transform = offset ? `translateY(${offset}px)` : ''
  }

  const end = (event: PointerEvent<HTMLElement>) => {
    if (start.current?.pointerId !== event.pointerId) return
    const distance = event.clientY - start.current.y
    const speed = distance / (event.timeStamp - start.current.time)
    start.current = undefined
    if (distance > CLOSE_DISTANCE_PX || (distance > 0 && speed > FLICK_PX_PER_MS)) close()
    // Its owner may keep it open; then it returns to its place.
    setTimeout(() => moveTo(0, 'transform var(--m-slide) var(--m-ease)'))
  }

  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const onControl = event.target instanceof Element && event.target.closest('button, a, input')
      if (onControl || event.pointerType === 'mouse') return
      start.current = { pointerId: event.pointerId, y: event.clientY, time: event.timeStamp }
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      if (start.current?.pointerId !== event.pointerId) return
      moveTo(Math.max(0, event.clientY - start.current.y), 'none')
    },
    onPointerUp: end,
    onPointerCancel: end,
  }
}
