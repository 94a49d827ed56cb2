import { useCallback, useLayoutEffect, useRef, useState } from 'react'
import { useLatest } from '@/foundation/async/use-latest'

/** The longest that a layer may take to slide out of sight. */
const OVERLAY_CLOSE_FALLBACK_MS = 320

interface SlideOver {
  /** Beside the list, or beneath another layer, nothing slides. */
  isStill: boolean
  onClosed: () => void
}

/** A layer that slides away before what it shows is closed. */
export function useSlideOver({ isStill, onClosed }: SlideOver) {
  const layer = useRef<HTMLDivElement>(null)
  const [isClosing, setIsClosing] = useState(false)
  const latestOnClosed = useLatest(onClosed)

  useLayoutEffect(() => {
    if (!isClosing) return
    let isWaiting = true
    const finish = () => {
      if (!isWaiting) return
      isWaiting = false
      setIsClosing(false)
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
    else setIsClosing(true)
  }, [isStill, latestOnClosed])

  return { layer, isClosing, requestClose }
}
