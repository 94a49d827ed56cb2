import { isTextEntryElement } from '@/foundation/layout/keyboard-focus'
import { reportScroll } from './fast-scroll'
import { anchorAt, movedSince, type ReadingAnchor } from './reading-anchor'

/** So near to the end, the list follows what is written. */
const NEAR_END_PX = 80
const ONE_LINE_PX = 22
/** A flick upwards goes on for so long after its last movement. */
const FLICK_MS = 150
/** Whoever scrolls without a finger has used a wheel, a key or the scrollbar so shortly before. */
const INPUT_MS = 1000
/** What the user opens has grown by then. */
const PRESS_MS = 50

/**
 * Scrolls the message list as its content changes: at the end it follows what is written, anywhere
 * else what the user reads stays where it is.
 */
export class ListScroll {
  private follows = true
  private anchor: ReadingAnchor = []
  /** Where the list was last seen or put: a scroll event that finds it there is no user's. */
  private top = 0
  /** How far the end was then. */
  private seenToEnd = -1
  /** How tall the rows were when they were last looked at. */
  private height = 0
  private isTouched = false
  private inputAt = Number.NEGATIVE_INFINITY
  /** Until then, what is written must not pull at what the user is about to read. */
  private staysUntil = 0

  /** What is free above the rows. */
  space = 0
  /** There are older rows that are not drawn. */
  hasOlder = false

  constructor(
    private readonly list: HTMLElement,
    private readonly rows: HTMLElement,
    private readonly onUserScroll: (movement: { up: boolean }) => void,
  ) {}

  /** What stands at the top edge. */
  get reading(): ReadingAnchor {
    return this.anchor
  }

  /** What the list is held in place by; at its end nothing is. */
  get hold(): Element | undefined {
    return this.follows ? undefined : this.anchor[0]?.element
  }

  get isAtEnd(): boolean {
    return this.distanceToEnd < NEAR_END_PX
  }

  private get distanceToEnd(): number {
    const { scrollHeight, scrollTop, clientHeight } = this.list
    return scrollHeight - scrollTop - clientHeight
  }

  /** Returns how to stop. */
  start(): () => void {
    const { list } = this
    const stop = new AbortController()
    const passively = { passive: true, signal: stop.signal }
    list.addEventListener('scroll', this.notice, passively)
    list.addEventListener('touchstart', () => this.touch(true), passively)
    for (const end of ['touchend', 'touchcancel']) {
      list.addEventListener(end, () => this.touch(false), passively)
    }
    for (const input of ['wheel', 'keydown', 'pointerdown']) {
      list.addEventListener(input, this.onInput, passively)
    }
    list.addEventListener('click', this.onPress, { capture: true, signal: stop.signal })
    list.addEventListener('focusin', this.onPress, stop)
    // Sizes change by images, by texts drawn later, by the keyboard: all before the next paint.
    const sizes = new ResizeObserver((entries) => {
      this.settle()
      if (entries.some(({ target }) => target === list)) this.showField()
    })
    for (const element of [list, ...list.children]) sizes.observe(element)
    return () => {
      stop.abort()
      sizes.disconnect()
    }
  }

  /** From now on shows the newest. */
  readonly follow = (): void => {
    this.follows = true
    this.staysUntil = 0
    this.seenToEnd = -1
    this.settle()
  }

  /** Puts a message, or a part of it, where it is to stand. */
  stayAt(anchor: ReadingAnchor): void {
    this.follows = false
    this.top = this.list.scrollTop
    this.anchor = anchor
    this.settle()
  }

  /** Brings a message to the middle; of a long one, the beginning to the top. */
  show(message: Element): void {
    const { list } = this
    const { top, height } = message.getBoundingClientRect()
    const distance = top - list.getBoundingClientRect().top
    const isTall = height > list.clientHeight
    if (Math.abs(distance) < 2 * list.clientHeight) {
      message.scrollIntoView({ behavior: 'smooth', block: isTall ? 'start' : 'center' })
    } else {
      this.stayAt([{ element: message, top: isTall ? 0 : (list.clientHeight - height) / 2 }])
    }
    message.animate({ background: ['var(--m-chosen)', 'transparent'] }, 1600)
  }

  /**
   * Keeps room for older rows that are not drawn. With it, whatever comes, goes or grows above the
   * reader is taken from there: the list itself need not move, which would end a flick on some phones.
   */
  reserve(wanted: number, { keepsPlace }: { keepsPlace: boolean }): void {
    const space = Math.round(wanted)
    const more = space - this.space
    this.space = space
    // At its end, the browser itself moves a list that becomes shorter.
    const top = keepsPlace ? this.list.scrollTop : 0
    this.rows.style.paddingTop = `${space}px`
    if (!keepsPlace) return
    this.list.scrollTop = top + more
    this.top += more
    this.height = this.list.scrollHeight
  }

  /** To be called after every change of the content, before it is painted. */
  readonly settle = (): void => {
    const { list } = this
    this.height = list.scrollHeight
    if (this.follows && performance.now() > this.staysUntil) {
      // Who stopped a little above the end stays there until something is written.
      const written = Math.abs(this.distanceToEnd - this.seenToEnd)
      if (this.seenToEnd > 1 && written < ONE_LINE_PX) return
      list.scrollTop = list.scrollHeight
      this.top = list.scrollTop
      this.seenToEnd = this.distanceToEnd
    } else {
      // Part of the movement may be a scrolling whose event is still to come.
      const scrolled = list.scrollTop - this.top
      const moved = movedSince(this.anchor, list, this.rows)
      const grown = moved === undefined ? 0 : moved + scrolled
      if (Math.abs(grown) >= 1) {
        const taken = this.hasOlder ? Math.min(grown, this.space) : 0
        if (taken !== 0) this.reserve(this.space - taken, { keepsPlace: false })
        // Even the same number would end a smooth movement.
        if (grown !== taken) list.scrollTop += grown - taken
      }
      this.top = list.scrollTop - scrolled
    }
  }

  /** The keyboard may have covered the very field that it was opened for. */
  private showField(): void {
    const field = document.activeElement
    if (this.list.contains(field) && isTextEntryElement(field)) {
      field?.scrollIntoView({ block: 'nearest' })
      this.notice()
    }
  }

  /** Sees whether the user has scrolled: also before the browser tells. */
  readonly notice = (): void => {
    const { scrollTop, scrollHeight } = this.list
    if (scrollTop === this.top) return
    // A list that became shorter is moved up by the browser, and stands at its very end then.
    const up = scrollTop < this.top - 2 && this.distanceToEnd > 1
    const isUsers = this.isTouched || performance.now() - this.inputAt < INPUT_MS
    // Safari lays out between two frames: the list may have been shorter for a moment, and grown since.
    if (up && this.follows && scrollHeight !== this.height && !isUsers) {
      this.settle()
      return
    }
    this.height = scrollHeight
    reportScroll(scrollTop - this.top)
    this.top = scrollTop
    this.seenToEnd = this.distanceToEnd
    this.anchor = anchorAt(this.list, this.rows)

    if (this.isAtEnd) this.follows = true
    else if (up) this.follows = false
    if (up) this.staysUntil = this.isTouched ? Infinity : performance.now() + FLICK_MS
    else this.staysUntil = 0
    this.onUserScroll({ up })
  }

  /** What the user opens or begins to write in stays in its place, even at the end of the list. */
  private readonly onPress = (): void => {
    this.anchor = anchorAt(this.list, this.rows)
    this.staysUntil = performance.now() + PRESS_MS
    setTimeout(() => {
      this.follows = this.isAtEnd
    }, PRESS_MS)
  }

  private readonly onInput = (): void => {
    this.inputAt = performance.now()
  }

  private touch(isTouched: boolean): void {
    this.isTouched = isTouched
    if (this.staysUntil === Infinity) this.staysUntil = performance.now() + FLICK_MS
  }
}
