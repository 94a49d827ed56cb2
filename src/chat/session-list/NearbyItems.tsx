import { type ReactNode, type RefObject, useEffect, useRef, useState } from 'react'

/** More than a fast flick covers before the items are drawn. */
const MARGIN_PX = 1200

interface NearbyItemsProps {
  /** What scrolls the list. */
  scroller: RefObject<Element | null>
  /** For those at the top of the list, which are seen first. */
  startsDrawn: boolean
  /** How high they will be. */
  height: number
  children: ReactNode
}

/** A piece of a long list. It holds its items only while the user is about to see them. */
export function NearbyItems({ scroller, startsDrawn, height, children }: NearbyItemsProps) {
  const list = useRef<HTMLUListElement>(null)
  const [emptyHeight, setEmptyHeight] = useState(startsDrawn ? null : height)

  useEffect(() => {
    if (!list.current) return
    const observer = new IntersectionObserver(
      (entries) => {
        const entry = entries.at(-1)
        // While the whole list is hidden, nothing is anywhere.
        if (!entry?.rootBounds?.height) return
        setEmptyHeight(entry.isIntersecting ? null : entry.boundingClientRect.height)
      },
      { root: scroller.current, rootMargin: `${MARGIN_PX}px 0px` },
    )
    observer.observe(list.current)
    return () => observer.disconnect()
  }, [scroller])

  return (
    <ul ref={list} style={emptyHeight === null ? undefined : { height: emptyHeight }}>
      {emptyHeight === null && children}
    </ul>
  )
}
