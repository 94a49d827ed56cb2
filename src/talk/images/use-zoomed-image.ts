import { type RefObject, useEffect, useMemo, useRef, useState } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import {
  clampNumber,
  clampPanOffset,
  isZoomed,
  type Point,
  UNZOOMED,
  type ZoomTransform,
  zoomAbout,
} from './zoom-geometry'

const WHEEL_STEP = 0.12

/** How an image stands on its stage: enlarged and moved, but never out of sight. */
export function useZoomedImage(
  stage: RefObject<HTMLElement | null>,
  minScale: number,
  maxScale: number,
) {
  const [transform, setTransform] = useState(UNZOOMED)
  const [interacting, setInteracting] = useState(false)
  // Several events may come before the next render.
  const latest = useRef(UNZOOMED)

  const image = useMemo(() => {
    const clampScale = (scale: number) => clampNumber(scale, minScale, maxScale)

    function apply(next: ZoomTransform): void {
      const { clientWidth: width = 1, clientHeight: height = 1 } = stage.current ?? {}
      const scale = clampScale(next.scale)
      latest.current = { scale, ...clampPanOffset(next, scale, { width, height }) }
      setTransform(latest.current)
    }

    return {
      clampScale,
      /** Follows a hand at once, until it settles. */
      follow(next: ZoomTransform) {
        setInteracting(true)
        apply(next)
      },
      settle(next: ZoomTransform) {
        setInteracting(false)
        apply(isZoomed(next.scale) ? next : UNZOOMED)
      },
    }
  }, [stage, minScale, maxScale])

  const zoomByWheel = useLatest((event: WheelEvent) => {
    event.preventDefault()
    const { current } = latest
    const scale = image.clampScale(current.scale + (event.deltaY > 0 ? -WHEEL_STEP : WHEEL_STEP))
    if (isZoomed(scale)) image.follow(zoomAbout(current, scale, positionOn(stage.current, event)))
    else image.settle(UNZOOMED)
  })
  // React's own wheel handlers can't keep the page from zooming along.
  useEffect(() => {
    const element = stage.current
    const onWheel = (event: WheelEvent) => zoomByWheel.current(event)
    element?.addEventListener('wheel', onWheel, { passive: false })
    return () => element?.removeEventListener('wheel', onWheel)
  }, [stage, zoomByWheel])

  return { ...image, latest, transform, interacting }
}

/** From the centre of the stage. */
export function positionOn(
  stage: HTMLElement | null,
  { clientX, clientY }: { clientX: number; clientY: number },
): Point {
  const { left = 0, top = 0, width = 0, height = 0 } = stage?.getBoundingClientRect() ?? {}
  return { x: clientX - left - width / 2, y: clientY - top - height / 2 }
}
