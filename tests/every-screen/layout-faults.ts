/**
 * What nobody can reach or read on the page as it stands: controls outside of the window or under
 * another, and texts that end where their box does. Runs in the page, so it can use nothing from here.
 */
export function layoutFaults(): string[] {
  type Axis = 'x' | 'y'
  type Box = Record<Axis, [start: number, end: number]>

  const AXES = ['x', 'y'] as const
  const CONTROLS =
    'a[href], button, input:not([type=file]), textarea, select, summary, [role=button], [contenteditable=true]'
  /** Text for screen readers, and what a swipe has moved aside. */
  const UNSEEN = '[inert], .sr-only, .katex-mathml, .is-open > .swipe-reveal-content'
  /** A menu, and what closes it around. */
  const OPENED_ABOVE = '[role=menu], [aria-hidden=true]'
  /** Boxes lie between pixels. */
  const ROUNDING = { x: 1.5, y: 1.5 }
  /** Longer ones may have to be broken. */
  const SHORT_WORD = /^[\p{Script=Latin}\d.,:!?]{2,12}$/u
  /** What may be wider than the window, and moves sideways by itself. */
  const SIDEWAYS = 'pre, .katex-display, .m-markdown-table, .cm-live-table-scroller, [role=tablist]'

  const boxOf = ({ left, right, top, bottom }: DOMRect): Box => ({
    x: [left, right],
    y: [top, bottom],
  })
  const sticksOut = (box: Box, frame: Box, axis: Axis, slack: Record<Axis, number>) =>
    box[axis][0] < frame[axis][0] - slack[axis] || box[axis][1] > frame[axis][1] + slack[axis]

  /** Where the content of an element can be seen. */
  function frameOf(element: Element): Box {
    const { left, top } = element.getBoundingClientRect()
    const [x, y] = [left + element.clientLeft, top + element.clientTop]
    return { x: [x, x + element.clientWidth], y: [y, y + element.clientHeight] }
  }

  interface Place {
    /** What hides a part of it for good. */
    cut?: { by: Element; axis: Axis; isWhole: boolean }
    /** It may lie beyond the edge of what scrolls. */
    isScrolled: boolean
  }

  /** Whether a box within `parent` can be brought into view. */
  function placeOf(box: Box, parent: Element | null, position: string, slack = ROUNDING): Place {
    const seen: Box = { ...box }
    let isScrolled = false
    const cutBy = (by: Element, frame: Box, axis: Axis): Place => {
      const isWhole = seen[axis][1] <= frame[axis][0] || seen[axis][0] >= frame[axis][1]
      return { cut: { by, axis, isWhole }, isScrolled }
    }
    let placed = position
    for (let around = parent; around; around = around.parentElement) {
      const style = getComputedStyle(around)
      if (/contents|^inline$/.test(style.display)) continue
      const holdsAll = style.transform !== 'none' || /paint|layout|strict/.test(style.contain)
      if (placed === 'fixed' && !holdsAll) continue
      if (placed === 'absolute' && style.position === 'static' && !holdsAll) continue
      placed = style.position
      const frame = frameOf(around)
      for (const axis of AXES) {
        const overflow = axis === 'x' ? style.overflowX : style.overflowY
        if (overflow === 'visible') continue
        const start = frame[axis][0] - (axis === 'x' ? around.scrollLeft : around.scrollTop)
        const canScroll = /auto|scroll/.test(overflow) && (axis === 'y' || around.matches(SIDEWAYS))
        if (canScroll && seen[axis][0] >= start - slack[axis]) {
          if (!sticksOut(seen, frame, axis, ROUNDING)) continue
          seen[axis] = frame[axis]
          isScrolled = true
        } else if (sticksOut(seen, frame, axis, slack)) return cutBy(around, frame, axis)
      }
    }
    const screen: Box = { x: [0, innerWidth], y: [0, innerHeight] }
    const axis = AXES.find((each) => sticksOut(seen, screen, each, slack))
    return axis ? cutBy(document.documentElement, screen, axis) : { isScrolled }
  }

  const isShown = (element: Element) =>
    element.checkVisibility({ visibilityProperty: true }) && !element.closest(UNSEEN)
  const nameOf = (element: Element) => {
    const name = element.getAttribute('aria-label') ?? element.textContent?.trim().slice(0, 40)
    return `${element.tagName.toLowerCase()}.${element.classList[0] ?? ''} “${name}”`
  }

  function controlFault(control: Element): string | undefined {
    const rect = control.getBoundingClientRect()
    const { position } = getComputedStyle(control)
    const { cut, isScrolled } = placeOf(boxOf(rect), control.parentElement, position)
    if (cut) return `${nameOf(control)} is out of reach: .${cut.by.className} (${cut.axis})`
    const [x, y] = [rect.left + rect.width / 2, rect.top + rect.height / 2]
    const hit = isScrolled ? null : document.elementFromPoint(x, y)
    if (!hit?.matches(CONTROLS) || hit.closest(OPENED_ABOVE)) return undefined
    if (control.contains(hit) || hit.contains(control)) return undefined
    return `${nameOf(control)} lies under ${nameOf(hit)}`
  }

  /** The text of a field can be moved with the finger; that of a number or a choice looks whole. */
  function fieldFault(field: HTMLInputElement | HTMLSelectElement): string | undefined {
    const style = getComputedStyle(field)
    const isList = field instanceof HTMLSelectElement
    const text = isList ? field.selectedOptions[0]?.text : field.value || field.placeholder
    if (!text || /checkbox|radio|range|color|password/.test(field.type)) return undefined
    const isMovable = !isList && field.value !== '' && field.type !== 'number'
    if (isMovable || (style.textOverflow === 'ellipsis' && field.type !== 'number'))
      return undefined
    const pen = document.createElement('canvas').getContext('2d')
    if (!pen) return undefined
    pen.font = style.font
    const room = field.clientWidth - parseFloat(style.paddingLeft) - parseFloat(style.paddingRight)
    return pen.measureText(text).width > room + 1 ? `“${text}” is cut by its field` : undefined
  }

  /** The box whose lines hold the words. Only its own ellipsis stands for them. */
  function boxOfLines(element: Element): Element {
    const isWithinLine = getComputedStyle(element).display === 'inline' && element.parentElement
    return isWithinLine ? boxOfLines(isWithinLine) : element
  }

  function textFault(text: Text, parent: Element): string | undefined {
    const range = document.createRange()
    range.selectNodeContents(text)
    const lines = [...range.getClientRects()].map(boxOf)
    const cuts = lines.map((line) => {
      // Above and below the letters a line has room that may be cut.
      const room = (line.y[1] - line.y[0]) / 4
      return placeOf(line, parent, 'static', { x: ROUNDING.x, y: room }).cut
    })
    const cut = cuts.find((each) => {
      if (!each) return false
      const { display, textOverflow, webkitLineClamp } = getComputedStyle(each.by)
      const isOwn = each.by === boxOfLines(parent) && !/flex|grid/.test(display)
      const hasEllipsis = textOverflow === 'ellipsis' && isOwn
      return webkitLineClamp === 'none' && (each.axis === 'y' || !hasEllipsis)
    })
    const start = `“${text.data.trim().slice(0, 60)}”`
    if (cut && !cuts.every((each) => each?.isWhole)) {
      return `${start} is cut: .${cut.by.className} (${cut.axis})`
    }
    const button = parent.closest('button')
    const frame = button && boxOf(button.getBoundingClientRect())
    if (frame && lines.some((line, at) => !cuts[at] && sticksOut(line, frame, 'x', ROUNDING))) {
      return `${start} sticks out of its button`
    }
    for (const { 0: word, index } of text.data.matchAll(/\S+/g)) {
      if (!SHORT_WORD.test(word)) continue
      range.setStart(text, index)
      range.setEnd(text, index + word.length)
      const heights = new Set([...range.getClientRects()].map(({ top }) => Math.round(top)))
      if (heights.size > 1) return `${start} breaks amid “${word}”`
    }
    return undefined
  }

  const faults: (string | undefined)[] = []
  for (const control of document.querySelectorAll(CONTROLS)) {
    if (!isShown(control) || control.closest('[aria-hidden=true]')) continue
    faults.push(controlFault(control))
    if (control instanceof HTMLInputElement || control instanceof HTMLSelectElement) {
      faults.push(fieldFault(control))
    }
  }
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    const parent = text.parentElement
    if (!parent || !/[^\s\u200b]/.test(text.data) || !isShown(parent)) continue
    if (!parent.closest('svg, option, script, style, pre')) faults.push(textFault(text, parent))
  }
  return faults.filter((fault) => fault !== undefined)
}
