/** Blocks that the top edge of the list runs through, from the message down to the paragraph. */
export type ReadingAnchor = readonly { element: Element; top: number }[]

/** A block of an anchor, without its element: which child it is of the one around it. */
export interface BlockPlace {
  index: number
  top: number
}

export const placesOf = (anchor: ReadingAnchor): BlockPlace[] =>
  anchor.map(({ element, top }) => {
    const siblings = element.parentElement?.children ?? []
    return { index: [...siblings].indexOf(element), top }
  })

/** The same blocks in the same message, drawn anew; at first, the innermost may not be there yet. */
export function findBlocks(message: Element, [place, ...inner]: BlockPlace[]): ReadingAnchor {
  const anchor = [{ element: message, top: place?.top ?? 0 }]
  let element: Element | undefined = message
  for (const { index, top } of inner) {
    element = element.children[index]
    if (!element) break
    anchor.push({ element, top })
  }
  return anchor
}

export const rowOf = (messageId: string) => `[data-message-id="${CSS.escape(messageId)}"]`

/** What stands at the top of the list, to be found there again after a change. */
export function anchorAt(list: Element, rows: Element): ReadingAnchor {
  const edge = list.getBoundingClientRect().top
  const anchor = []
  // Below the last one, a question may be taller than the list.
  let element = firstRowEndingBelow(rows.children, edge) ?? rows.lastElementChild ?? undefined
  while (element) {
    const { top } = element.getBoundingClientRect()
    anchor.push({ element, top: top - edge })
    if (top >= edge) break
    element = [...element.children].find((child) => child.getBoundingClientRect().bottom > edge)
  }
  return anchor
}

/** How far it has moved since, if it is there. */
export function movedSince(
  anchor: ReadingAnchor,
  list: Element,
  rows: Element,
): number | undefined {
  const block = anchor.at(-1)
  if (!block) return undefined
  const around = anchor.findLast(({ element }) => element.isConnected) ?? drawnAgain(anchor, rows)
  const sameWords =
    around === block ? undefined : findWordsAgain(block.element, around?.element ?? rows)
  const now = sameWords ? { element: sameWords, top: block.top } : around
  return now && topIn(list, now.element) - now.top
}

const topIn = (list: Element, element: Element) =>
  element.getBoundingClientRect().top - list.getBoundingClientRect().top

/** The message in another shape, such as the form in which it is written anew. */
function drawnAgain([row]: ReadingAnchor, rows: Element) {
  const id = row?.element.getAttribute('data-message-id')
  const element = id && rows.querySelector(rowOf(id))
  return row && element ? { element, top: row.top } : undefined
}

/** Fewer letters stand in many places. */
const ENOUGH_LETTERS = 8

/**
 * A reply is drawn anew when it is complete, in other elements and without its signs for headings,
 * bold words and the like. The place in it is where the same words stand, as many times after others.
 */
function findWordsAgain(lost: Element, around: Element): Element | undefined {
  const phrases = lost.textContent.slice(0, 400).match(/[^\n*_`#|~[\]()<>\\$!]+/g) ?? []
  const words = phrases.reduce((a, b) => (b.length > a.length ? b : a), '').trim()
  if (words.length < ENOUGH_LETTERS) return undefined
  let earlier = countIn(textBefore(lost), words)
  let found: Element | undefined
  let inside: Element | undefined = around
  while (inside) {
    inside = [...inside.children].find((child) => {
      const count = countIn(child.textContent, words)
      if (count > earlier) return true
      earlier -= count
      return false
    })
    found = inside ?? found
  }
  return found
}

const countIn = (text: string, words: string): number => text.split(words).length - 1

/** What stood before an element in all that was removed with it. */
function textBefore(lost: Element): string {
  const removed = lost.getRootNode()
  if (removed === lost) return ''
  const range = document.createRange()
  range.setStart(removed, 0)
  range.setEndBefore(lost)
  return range.toString()
}

/** Rows lie in their order, and there may be thousands. */
function firstRowEndingBelow(rows: HTMLCollection, edge: number): Element | undefined {
  let start = 0
  let end = rows.length
  while (start < end) {
    const middle = (start + end) >> 1
    const isAbove = (rows[middle]?.getBoundingClientRect().bottom ?? 0) <= edge
    if (isAbove) start = middle + 1
    else end = middle
  }
  return rows[start]
}
