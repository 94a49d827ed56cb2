import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'

const SESSION_PAGE_SIZE = 15
const PAGE_PAUSE_MS = 80
const NEAR_END_PX = 80

interface DrawerPages<Item> {
  shown: Item[]
  loading: boolean
  body: RefObject<HTMLDivElement | null>
  onScroll: () => void
}

/** A long list that grows page by page as its end comes near, or as long as it leaves room. */
export function useDrawerPages<Item>(items: readonly Item[]): DrawerPages<Item> {
  const body = useRef<HTMLDivElement>(null)
  const [length, setLength] = useState(SESSION_PAGE_SIZE)
  const [loading, setLoading] = useState(false)

  useEffect(() => {
    if (!loading) return
    const timer = setTimeout(() => {
      setLength((before) => before + SESSION_PAGE_SIZE)
      setLoading(false)
    }, PAGE_PAUSE_MS)
    return () => clearTimeout(timer)
  }, [loading])

  const onScroll = () => {
    const element = body.current
    if (!element || length >= items.length) return
    const below = element.scrollHeight - element.scrollTop - element.clientHeight
    if (below <= NEAR_END_PX) setLoading(true)
  }
  useLayoutEffect(onScroll)

  return { shown: items.slice(0, length), loading, body, onScroll }
}
