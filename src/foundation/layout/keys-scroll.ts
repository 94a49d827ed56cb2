/** Whoever is in one of these scrolls what is around it. */
const STOPS = 'a[href], button:enabled, input:enabled, select:enabled, textarea:enabled'

/**
 * Keys scroll only what can have the focus, or holds something that can. What fits into its box needs
 * none, and would be one more stop for Tab.
 */
export function letKeysScroll(boxes: Iterable<Element>): () => void {
  const sizes = new ResizeObserver((entries) => {
    for (const { target } of entries) {
      if (isCut(target) && !target.querySelector(STOPS)) target.setAttribute('tabindex', '0')
      else target.removeAttribute('tabindex')
    }
  })
  for (const box of boxes) sizes.observe(box)
  return () => sizes.disconnect()
}

/** The same for a single box, as its `ref`. */
export const scrolledByKeys = (box: Element | null) => (box ? letKeysScroll([box]) : undefined)

function isCut(box: Element): boolean {
  const { overflowY } = getComputedStyle(box)
  const isTooHigh = overflowY !== 'hidden' && box.scrollHeight > box.clientHeight
  return isTooHigh || box.scrollWidth > box.clientWidth
}
