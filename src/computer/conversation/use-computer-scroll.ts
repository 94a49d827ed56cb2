import { type RefObject, useLayoutEffect, useRef } from 'react'
import { ListScroll } from '@/talk/message-list/list-scroll'

/** Follows what is written at the end of the list, and keeps in place what the user reads elsewhere. */
export function useComputerScroll(
  list: RefObject<HTMLElement | null>,
  rows: RefObject<HTMLElement | null>,
): RefObject<ListScroll | null> {
  const scroll = useRef<ListScroll>(null)
  useLayoutEffect(() => {
    if (!list.current || !rows.current) return
    scroll.current = new ListScroll(list.current, rows.current, () => {})
    return scroll.current.start()
  }, [list, rows])
  useLayoutEffect(() => scroll.current?.settle())
  return scroll
}
