import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { useLatest } from '@/foundation/async/use-latest'
import type { Listeners } from '@/foundation/state/listeners'
import { type ListPosition, rememberPosition } from './list-positions'
import { ListScroll } from './list-scroll'
import { findBlocks, placesOf, rowOf } from './reading-anchor'
import type { ListedMessage, RowWindow } from './row-window'

/** Older messages are fetched while the user is still so far from the oldest. */
const NEAR_OLDEST_PX = 480
/** With less room above the rows, the next ones could push the reader down. */
const LEAST_SPACE_PX = 2000

/** What others ask of the list. */
export interface ListRequests {
  /** Its newest message, and to stay there. */
  bottomRequests: Listeners
  /** A message, by its id. */
  messageRequests: Listeners<string>
}

interface ScrolledList {
  list: RefObject<HTMLElement | null>
  rows: RefObject<HTMLElement | null>
  sessionId: string | null
  /** Where the chat was left, if not at its end. */
  left?: ListPosition
  messages: ListedMessage[]
  drawn: RowWindow<ListedMessage>
  /** Gets more of them from the server. */
  loadOlder?: () => void
}

/** Scrolls the list of one chat from its opening on. */
export function useListScroll(
  { bottomRequests, messageRequests }: ListRequests,
  scrolled: ScrolledList,
): void {
  const latest = useLatest(scrolled)
  const scroll = useRef<ListScroll>(null)
  const isPlaced = useRef(false)

  const loadNearOlder = useCallback(() => {
    const { list, drawn, loadOlder } = latest.current
    const isNear = !drawn.hasOlder && (list.current?.scrollTop ?? 0) < NEAR_OLDEST_PX
    if (isNear) loadOlder?.()
  }, [latest])

  useLayoutEffect(() => {
    const { list, rows, sessionId } = latest.current
    if (!list.current || !rows.current) return
    const listScroll = new ListScroll(list.current, rows.current, onUserScroll)
    scroll.current = listScroll
    isPlaced.current = false

    function onUserScroll({ up }: { up: boolean }): void {
      const { messages } = latest.current
      if (sessionId) rememberPosition(sessionId, placeIn(listScroll, messages))
      if (up) loadNearOlder()
      drawNearRows()
    }
    // At once, so that a quick flick shows no gap and the rows are measured a single time.
    const drawNearRows = () => flushSync(() => followList(latest.current, listScroll))

    const stop = listScroll.start()
    const forgetBottom = bottomRequests.add(() => {
      flushSync(() => latest.current.drawn.toNewest())
      listScroll.follow()
    })
    const forgetMessages = messageRequests.add((messageId) => {
      flushSync(() => latest.current.drawn.reveal(messageId))
      const row = list.current?.querySelector(rowOf(messageId))
      if (row) listScroll.show(row)
    })
    return () => {
      stop()
      forgetBottom()
      forgetMessages()
    }
  }, [bottomRequests, messageRequests, latest, loadNearOlder])

  const { drawn } = scrolled
  const before = useRef<{ place: number; firstId?: string }>({ place: -1 })
  useLayoutEffect(() => {
    const { list, rows, left, messages } = scrolled
    const listScroll = scroll.current
    if (!listScroll || !list.current || !rows.current) return
    const { place, firstId } = before.current
    before.current = { place: drawn.place, firstId: drawn.rows[0]?.id }
    listScroll.hasOlder = drawn.hasOlder
    rows.current.style.paddingBottom = drawn.hasNewer ? `${drawn.heightAfter()}px` : ''
    if (place !== drawn.place) {
      listScroll.reserve(drawn.heightBefore(), { keepsPlace: false })
    } else if (firstId && drawn.hasOlder) {
      // Before anybody measures: near its end, a list that is shorter for a moment moves up.
      const left = drawn.heightFrom(firstId)
      listScroll.reserve(Math.max(0, listScroll.space + left), { keepsPlace: false })
    }

    const newest = messages.at(-1)
    if (newest && !isPlaced.current) {
      isPlaced.current = true
      const top = newest.id === left?.lastId && list.current.querySelector(rowOf(left.topId))
      if (top) listScroll.stayAt(findBlocks(top, left.blocks))
    }
    listScroll.settle()
    // The room was a guess, and is wrong by now if it is used up, or left over before the oldest.
    const isUsedUp = drawn.hasOlder ? listScroll.space < LEAST_SPACE_PX : listScroll.space > 0
    if (isUsedUp) listScroll.reserve(drawn.heightBefore(), { keepsPlace: true })
  })

  // Who waits at the top for older messages scrolls no more when they are drawn, and may want the next.
  const oldestDrawnId = drawn.hasOlder ? undefined : scrolled.messages[0]?.id
  useEffect(() => {
    if (oldestDrawnId && scroll.current?.isAtEnd === false) loadNearOlder()
  }, [oldestDrawnId, loadNearOlder])

  // What is near but not yet drawn follows a few rows at a time, so that no frame waits for it.
  useEffect(() => {
    const frame = requestAnimationFrame(() => {
      if (!scroll.current) return
      scroll.current.notice()
      // By then the rows may be those of a later render.
      followList(latest.current, scroll.current)
    })
    return () => cancelAnimationFrame(frame)
  })
}

function followList({ list, rows, drawn }: ScrolledList, { hold }: ListScroll): void {
  if (list.current && rows.current) drawn.follow(list.current, rows.current, hold)
}

/** None at the end of the list: the chat then opens there again. */
function placeIn({ reading, isAtEnd }: ListScroll, messages: ListedMessage[]) {
  const topId = reading[0]?.element.getAttribute('data-message-id')
  const last = messages.at(-1)
  if (isAtEnd || !topId || !last) return null
  return { topId, blocks: placesOf(reading), lastId: last.id }
}
