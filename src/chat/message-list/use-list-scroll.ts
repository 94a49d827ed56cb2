import { type RefObject, useLayoutEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { useLatest } from '@/foundation/async/use-latest'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { ListScroll } from '@/talk/message-list/list-scroll'
import { rowOf } from '@/talk/message-list/reading-anchor'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { type ListPosition, rememberPosition } from './list-positions'

/** Older messages are fetched while the user is still so far from the oldest. */
const NEAR_OLDEST_PX = 480

interface ScrolledList {
  list: RefObject<HTMLElement | null>
  rows: RefObject<HTMLElement | null>
  sessionId: string | null
  /** Where the chat was left, if not at its end. */
  left?: ListPosition
  /** Those that are drawn. */
  messages: ChatMessage[]
  /** Shows more of those that the device holds. */
  showMore?: () => void
  /** Gets more of them from the server. */
  loadOlder?: () => void
  /** Draws a message that may be too old to be drawn yet. */
  reveal: (messageId: string) => void
}

/** Scrolls the list of one chat from its opening on. */
export function useListScroll(
  { bottomRequests, messageRequests }: ChatScreenCore,
  scrolled: ScrolledList,
): void {
  const latest = useLatest(scrolled)
  const scroll = useRef<ListScroll>(null)
  const isPlaced = useRef(false)

  useLayoutEffect(() => {
    const { list, rows, sessionId } = latest.current
    if (!list.current || !rows.current) return
    const listScroll = new ListScroll(list.current, rows.current, onUserScroll)
    scroll.current = listScroll
    isPlaced.current = false

    function onUserScroll({ up }: { up: boolean }): void {
      const { messages, showMore, loadOlder } = latest.current
      if (sessionId) rememberPosition(sessionId, placeIn(listScroll, messages))
      const element = list.current
      if (!element || !up) return
      if (showMore && element.scrollTop < 2 * element.clientHeight) showMore()
      else if (loadOlder && element.scrollTop < NEAR_OLDEST_PX) loadOlder()
    }

    const stop = listScroll.start()
    const forgetBottom = bottomRequests.add(listScroll.follow)
    const forgetMessages = messageRequests.add((messageId) => {
      flushSync(() => latest.current.reveal(messageId))
      const row = list.current?.querySelector(rowOf(messageId))
      if (row) listScroll.show(row)
    })
    return () => {
      stop()
      forgetBottom()
      forgetMessages()
    }
  }, [bottomRequests, messageRequests, latest])

  useLayoutEffect(() => {
    const { list, left, messages } = scrolled
    const newest = messages.at(-1)
    if (newest && !isPlaced.current) {
      isPlaced.current = true
      const top = newest.id === left?.lastId && list.current?.querySelector(rowOf(left.topId))
      if (top) scroll.current?.stayAt(top, left.offset)
    }
    scroll.current?.settle()
  })
}

/** None at the end of the list: the chat then opens there again. */
function placeIn(scroll: ListScroll, messages: ChatMessage[]) {
  const { topMessage, isAtEnd } = scroll
  const topId = topMessage?.element.getAttribute('data-message-id')
  const [first] = messages
  const last = messages.at(-1)
  if (isAtEnd || !topMessage || !topId || !first || !last) return null
  return { topId, offset: topMessage.offset, firstId: first.id, lastId: last.id }
}
