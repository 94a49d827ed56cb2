import { type ReactNode, type RefObject, useEffect, useMemo, useRef, useState } from 'react'

const PIECE_LENGTH = 10
const ROW_HEIGHT_PX = 62

interface LongChatListProps<Chat> {
  chats: readonly Chat[]
  /** What scrolls the list. */
  scroller: RefObject<Element | null>
  /** The rows of some chats that follow each other. */
  children: (chats: Chat[]) => ReactNode
}

/** Thousands of chats cost no more than those on screen. */
export function LongChatList<Chat>({ chats, scroller, children }: LongChatListProps<Chat>) {
  const pieces = useMemo(
    () =>
      Array.from({ length: Math.ceil(chats.length / PIECE_LENGTH) }, (_, index) =>
        chats.slice(index * PIECE_LENGTH, (index + 1) * PIECE_LENGTH),
      ),
    [chats],
  )
  return pieces.map((piece, index) => (
    <NearbyItems
      // biome-ignore lint/suspicious/noArrayIndexKey: the piece is a place in the list
      key={index}
      scroller={scroller}
      startsDrawn={index < 2}
      height={piece.length * ROW_HEIGHT_PX}
    >
      {() => children(piece)}
    </NearbyItems>
  ))
}

/** More than a fast flick covers before the items are drawn. */
const MARGIN_PX = 1200

interface NearbyItemsProps {
  /** What scrolls the list. */
  scroller: RefObject<Element | null>
  /** For those at the top of the list, which are seen first. */
  startsDrawn: boolean
  /** How high they will be. */
  height: number
  children: () => ReactNode
}

/** A piece of a long list. It holds its items only while the user is about to see them. */
function NearbyItems({ scroller, startsDrawn, height, children }: NearbyItemsProps) {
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
      {emptyHeight === null && children()}
    </ul>
  )
}
