/** Blocks that the top edge of the list runs through, from the message down to the paragraph. */
export type ReadingAnchor = readonly { element: Element; top: number }[]

/** What stands at the top of the list, to be found there again after a change. */
export function anchorAt(list: Element, rows: Element): ReadingAnchor {
  const edge = list.getBoundingClientRect().top
  const anchor = []
  let element = firstRowEndingBelow(rows.children, edge)
  while (element) {
    const { top } = element.getBoundingClientRect()
    anchor.push({ element, top: top - edge })
    if (top >= edge) break
    element = [...element.children].find((child) => child.getBoundingClientRect().bottom > edge)
  }
  return anchor
}

/** How far it has moved since. */
export function movedSince(anchor: ReadingAnchor, list: Element, rows: Element): number {
  const wanted = anchor.at(-1)
  if (!wanted) return 0
  const around = anchor.findLast(({ element }) => element.isConnected)
  const again = wanted.element.isConnected
    ? wanted.element
    : findWordsAgain(wanted.element, around?.element ?? rows)
  const [element, before] = again ? [again, wanted.top] : [around?.element, around?.top ?? 0]
  if (!element) return 0
  return element.getBoundingClientRect().top - list.getBoundingClientRect().top - before
}

/**
 * A reply is drawn anew when it is complete, in other elements and without its signs for headings,
 * bold words and the like. The place in it is where the same words stand.
 */
function findWordsAgain(lost: Element, around: Element): Element | undefined {
  const phrases = lost.textContent.slice(0, 400).match(/[^\n*_`#|~[\]()<>\\$!]+/g) ?? []
  const words = phrases.reduce((a, b) => (b.length > a.length ? b : a), '').trim()
  let found: Element | undefined
  let inside: Element | undefined = around
  while (words && inside) {
    inside = [...inside.children].find((child) => child.textContent.includes(words))
    found = inside ?? found
  }
  return found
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
