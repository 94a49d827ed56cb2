/** Blocks that the top edge of the list runs through, from the message down to the line. */
export type ReadingAnchor = { element: Element; top: number }[]

/** What stands at the top of the list, to be found there again after a change. */
export function anchorAt(list: Element, rows: Element): ReadingAnchor {
  const edge = list.getBoundingClientRect().top
  const anchor: ReadingAnchor = []
  let element = firstRowEndingBelow(rows.children, edge)
  while (element) {
    const { top } = element.getBoundingClientRect()
    anchor.push({ element, top: top - edge })
    if (top >= edge) break
    element = [...element.children].find((child) => child.getBoundingClientRect().bottom > edge)
  }
  return anchor
}

/** How far the block has moved since; of those that are still there, the smallest tells it best. */
export function movedSince(anchor: ReadingAnchor, list: Element): number {
  const known = anchor.findLast(({ element }) => element.isConnected)
  if (!known) return 0
  const top = known.element.getBoundingClientRect().top - list.getBoundingClientRect().top
  return top - known.top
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
