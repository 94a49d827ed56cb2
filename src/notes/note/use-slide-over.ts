import { useCallback, useLayoutEffect, useRef, useState } from 'react'
import { useLatest } from '@/foundation/async/use-latest'

/** The longest that a layer may take to slide out of sight. */
const OVERLAY_CLOSE_FALLBACK_MS = 320

interface SlideOver {
  /** What the layer shows; null while there is nothing. */
  shown: string | number | null
  /** Beside the list, or beneath another layer, nothing slides. */
  isStill: boolean
  onClosed: () => void
}

/** A layer that slides away before what it shows is closed. */
export function useSlideOver({ shown, isStill, onClosed }: SlideOver) {
  const layer = useRef<HTMLDivElement>(null)
  /** Out of sight until it is gone: closing may still have something to write. */
  const [leaving, setLeaving] = useState<SlideOver['shown']>(null)
  if (shown === null && leaving !== null) setLeaving(null)
  const isClosing = shown !== null && leaving === shown
  const latestOnClosed = useLatest(onClosed)

  useLayoutEffect(() => {
    if (!isClosing) return
    let isWaiting = true
    const finish = () => {
      if (!isWaiting) return
      isWaiting = false
      latestOnClosed.current()
    }
    const timer = setTimeout(finish, OVERLAY_CLOSE_FALLBACK_MS)
    const slides = layer.current?.getAnimations() ?? []
    void Promise.allSettled(slides.map((slide) => slide.finished)).then(finish)
    return () => {
      isWaiting = false
      clearTimeout(timer)
    }
  }, [isClosing, latestOnClosed])

  const requestClose = useCallback(() => {
    if (isStill) latestOnClosed.current()
    else setLeaving(shown)
  }, [shown, isStill, latestOnClosed])

  return { layer, isClosing, requestClose }
}
