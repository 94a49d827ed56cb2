import { useEffect, useMemo, useRef } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import { type Point, pointDistance } from './zoom-geometry'

/** Also how long a single tap waits for a second one. */
const DOUBLE_TAP_MS = 280
const DOUBLE_TAP_PX = 36

interface TapHandlers {
  onSingleTap?: () => void
  onDoubleTap: (point: Point) => void
}

/** Tells single from double taps. */
export function useTaps(handlers: TapHandlers) {
  const latest = useLatest(handlers)
  const previous = useRef<{ point: Point; time: number }>(null)
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(waiting.current), [])

  return useMemo(
    () => ({
      /** A finger came down: whatever it does, the tap before it was not the last one. */
      hold: () => clearTimeout(waiting.current),
      /** It did something else than tap. */
      forget() {
        previous.current = null
      },
      tap(point: Point, time: number) {
        const { current: before } = previous
        const isDouble =
          before &&
          time - before.time < DOUBLE_TAP_MS &&
          pointDistance(point, before.point) < DOUBLE_TAP_PX
        previous.current = isDouble ? null : { point, time }
        if (isDouble) latest.current.onDoubleTap(point)
        else waiting.current = setTimeout(() => latest.current.onSingleTap?.(), DOUBLE_TAP_MS)
      },
    }),
    [latest],
  )
}
