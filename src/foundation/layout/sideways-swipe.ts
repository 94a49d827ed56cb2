/**
 * A swipe over a table or formula that scrolls sideways must not leave the screen. For the start of
 * a touch, on the element around such things.
 */
export function claimSidewaysSwipe({
  target,
  currentTarget,
}: Pick<Event, 'target' | 'currentTarget'>): void {
  let element = target instanceof Element ? target : null
  for (; element && element !== currentTarget; element = element.parentElement) {
    const scrolls = element.scrollWidth > element.clientWidth && element.clientWidth > 0
    if (scrolls && getComputedStyle(element).overflowX === 'auto') {
      element.setAttribute('data-swipe-owner', 'scroll')
      return
    }
  }
}
