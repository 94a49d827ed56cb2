import { useState } from 'react'
import { flight } from './fast-scroll'

/** All that the list must know of a message; who draws it knows the rest. */
export interface ListedMessage {
  id: string
}

/** Rows fill the window from the first frame on if none is shorter. More would hold up that frame. */
const SHORT_ROW_PX = 60
const LEAST_FIRST_ROWS = 8
/** More in one go would hold up a frame. */
const MOST_ROWS_AT_ONCE = 8
/** Rows are drawn so many screens ahead of the finger, and let go of when they are half as far again. */
const SCREENS_AHEAD = 0.6
const LEAST_AHEAD_PX = 400
/** What a flick has passed is only in its way. */
const BEHIND_FLICK_PX = 100
/** Who scrolls further than that beyond what is drawn wants to be elsewhere. */
const FAR_SCREENS = 3
/** Before the first row is measured. */
const LIKELY_ROW_PX = 120

/** The rows that are drawn, by the messages at their edges: others come before and after them. */
interface Span {
  firstId: string | undefined
  /** Undefined: up to the newest, whichever that is. */
  lastId: string | undefined
  /** Goes up when other rows take the place of all that were drawn. */
  place: number
}

export interface RowWindow<Message extends ListedMessage> {
  place: number
  rows: Message[]
  hasOlder: boolean
  hasNewer: boolean
  /** What the rows that are not drawn take, as far as those that were can tell. */
  heightBefore: () => number
  heightAfter: () => number
  /** The height from a message to the first that is drawn; below zero if it is drawn itself. */
  heightFrom: (messageId: string) => number
  /**
   * Draws what the user comes near to, and lets go of what lies far away, but for the row by which the
   * list is held in place.
   */
  follow: (list: HTMLElement, rows: HTMLElement, hold: Element | undefined) => void
  /** Draws the message with some around it. */
  reveal: (messageId: string) => void
  toNewest: () => void
}

/** What the rows take, as far as they were ever drawn. */
class RowHeights {
  private readonly known = new Map<string, number>()
  private sum = 0

  /** Of a row that nobody has measured. */
  get usual(): number {
    return this.known.size ? Math.max(20, this.sum / this.known.size) : LIKELY_ROW_PX
  }

  has(id: string): boolean {
    return this.known.has(id)
  }

  remember(id: string, height: number): void {
    this.sum += height - (this.known.get(id) ?? 0)
    this.known.set(id, height)
  }

  of({ id }: ListedMessage): number {
    return this.known.get(id) ?? this.usual
  }

  sumOf(some: ListedMessage[]): number {
    return some.reduce((sum, message) => sum + this.of(message), 0)
  }
}

/** The part of a chat that is drawn. However long the chat, it is as long as a few screens. */
export function useRowWindow<Message extends ListedMessage>(
  messages: Message[],
  topId?: string,
): RowWindow<Message> {
  const [heights] = useState(() => new RowHeights())
  const [span, setSpan] = useState<Span>(() => spanAround(messages, indexOf(messages, topId), 0))
  const { length } = messages
  const last = span.lastId === undefined ? length - 1 : indexOf(messages, span.lastId)
  const end = last < 0 ? length : last + 1
  const first = indexOf(messages, span.firstId)
  const start = first < 0 || first >= end ? Math.max(0, end - countFirstRows()) : first

  const draw = (from: number, to: number) => {
    const next = {
      firstId: messages[Math.max(0, from)]?.id,
      lastId: to >= length ? undefined : messages[to - 1]?.id,
      place: span.place,
    }
    if (next.firstId !== span.firstId || next.lastId !== span.lastId) setSpan(next)
  }
  if (first < 0 && length > 0) draw(start, end)

  const jumpTo = (index: number) => setSpan(spanAround(messages, index, span.place + 1))

  return {
    rows: start === 0 && end === length ? messages : messages.slice(start, end),
    hasOlder: start > 0,
    hasNewer: end < length,
    place: span.place,
    heightBefore: () => heights.sumOf(messages.slice(0, start)),
    heightAfter: () => heights.sumOf(messages.slice(end)),
    heightFrom(messageId) {
      const index = indexOf(messages, messageId)
      if (index < 0) return 0
      return index < start
        ? heights.sumOf(messages.slice(index, start))
        : -heights.sumOf(messages.slice(start, index))
    },

    follow(list, rows, hold) {
      const children = [...rows.children]
      const tops = children.map((row) => row.getBoundingClientRect().top)
      const { top: edge, height: screen } = list.getBoundingClientRect()
      const bottom = children.at(-1)?.getBoundingClientRect().bottom
      const [top] = tops
      if (top === undefined || bottom === undefined || screen === 0) return
      children.forEach((_, index) => {
        const id = messages[start + index]?.id
        const next = tops[index + 1]
        // The last one's height lacks the gap below it.
        if (id && (next !== undefined || !heights.has(id))) {
          heights.remember(id, (next ?? bottom) - (tops[index] ?? bottom))
        }
      })

      const above = edge - top
      const below = bottom - edge - screen
      // Below the newest, a question may take several screens.
      const isFarBelow = end < length && below < -FAR_SCREENS * screen
      if (above < -FAR_SCREENS * screen || isFarBelow) {
        // A dragged scrollbar ends anywhere. The room before the first row is no exact measure.
        const room = top - rows.getBoundingClientRect().top
        const isBefore = above < 0
        const rowsBefore = isBefore
          ? heights.sumOf(messages.slice(0, start))
          : heights.sumOf(messages.slice(0, end))
        let passed = isBefore ? (1 + above / room) * rowsBefore : rowsBefore - below - screen
        const shown = messages.findIndex((message) => {
          passed -= heights.of(message)
          return passed < 0
        })
        jumpTo(shown)
        return
      }
      const ahead = Math.max(LEAST_AHEAD_PX, SCREENS_AHEAD * screen)
      const course = flight()
      const wantedAbove = course === 'down' ? BEHIND_FLICK_PX : ahead
      const wantedBelow = course === 'up' ? BEHIND_FLICK_PX : ahead
      const missing = (wanted: number, drawn: number) =>
        Math.min(MOST_ROWS_AT_ONCE, Math.max(0, Math.ceil((wanted - drawn) / heights.usual)))
      let from = start - missing(wantedAbove, above)
      let to = end + missing(wantedBelow, below)
      const isHeld = (row: Element) => row === hold || isInUse(row)
      if (!isReaderHolding(rows)) {
        for (const [index, row] of children.entries()) {
          if ((tops[index + 1] ?? bottom) > edge - 1.5 * wantedAbove || isHeld(row)) break
          from = start + index + 1
        }
        for (let index = children.length - 1; index > 0; index--) {
          const row = children[index]
          if (!row || (tops[index] ?? 0) < edge + screen + 1.5 * wantedBelow || isHeld(row)) break
          to = start + index
        }
      }
      draw(from, to)
    },

    reveal(messageId) {
      const wanted = indexOf(messages, messageId)
      if (wanted >= 0 && (wanted < start || wanted >= end)) jumpTo(wanted)
    },
    toNewest() {
      if (end < length) jumpTo(-1)
    },
  }
}

const countFirstRows = () =>
  Math.max(LEAST_FIRST_ROWS, Math.ceil(window.innerHeight / SHORT_ROW_PX))

/** The newest, unless there is an index. */
function spanAround(messages: ListedMessage[], index: number, place: number): Span {
  const { length } = messages
  const count = countFirstRows()
  const newest = length - count
  const before = Math.floor(count / 3)
  const from = Math.max(0, index < 0 ? newest : Math.min(newest, index - before))
  const to = from + count
  return {
    firstId: messages[from]?.id,
    lastId: to >= length ? undefined : messages[to - 1]?.id,
    place,
  }
}

const indexOf = (messages: ListedMessage[], messageId: string | undefined) =>
  messageId === undefined ? -1 : messages.findIndex(({ id }) => id === messageId)

/** What is selected must still be there to be copied. */
function isReaderHolding(rows: Element): boolean {
  const selection = document.getSelection()
  return selection?.isCollapsed === false && selection.containsNode(rows, true)
}

/** Drawn anew, it would have lost what the user typed, plays or opened in it. */
function isInUse(row: Element): boolean {
  if (row.contains(document.activeElement)) return true
  const fields = row.querySelectorAll<HTMLInputElement>('textarea, input:enabled')
  const media = row.querySelectorAll<HTMLMediaElement>('video, audio')
  return (
    row.querySelector('iframe, details[open], [aria-expanded="true"]') !== null ||
    [...fields].some(({ type, value, checked }) =>
      type === 'checkbox' || type === 'radio' ? checked : value,
    ) ||
    [...media].some(({ paused }) => !paused)
  )
}
