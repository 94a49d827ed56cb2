import { type Browser, eventually, type Place, type Point } from './browser'

/** Sees and does only what a user can: what is covered, hidden or still moving counts for nothing. */
export class User {
  constructor(
    private readonly browser: Browser,
    private readonly place: Place = 'page',
  ) {}

  /** In the frame that lies deepest in the page. */
  inFrame(): User {
    return new User(this.browser, 'innermost frame')
  }

  /** Waits until an element of this kind can be tapped that has these words, label or value. */
  async see(kind: string, words = ''): Promise<Point> {
    let before = ''
    return eventually(
      async () => {
        const point = await this.look(kind, words)
        const isStill = JSON.stringify(point) === before
        before = JSON.stringify(point)
        return isStill ? point : null
      },
      () => `Nobody could see: ${kind} "${words}"`,
    )
  }

  async tap(kind: string, words = ''): Promise<void> {
    await this.press(await this.see(kind, words))
  }

  /**
   * Taps until what comes next is there: the busiest machines lose a tap, and a question takes none that
   * was meant for what was there before.
   */
  async tapUntil(next: string, kind: string, words = ''): Promise<void> {
    let pressedAt = Number.NEGATIVE_INFINITY
    await eventually(
      async () => {
        if (await this.look(next)) return true
        const point = await this.look(kind, words)
        if (!point || performance.now() - pressedAt < NEXT_TAP_MS) return false
        await this.press(point)
        pressedAt = performance.now()
        return false
      },
      () => `No tap on ${kind} "${words}" brought: ${next}`,
    )
  }

  private async look(kind: string, words = ''): Promise<Point | null> {
    // While a page or frame is being loaded there may be none to ask.
    const point = await this.browser.run(find(kind, words), this.place).catch(() => null)
    return point as Point | null
  }

  private async press(point: Point): Promise<void> {
    const move = { type: 'pointerMove', duration: 0, ...point }
    const press = { type: 'pointerDown', button: 0 }
    const release = { type: 'pointerUp', button: 0 }
    const pointer = {
      type: 'pointer' as const,
      id: 'finger',
      parameters: { pointerType: 'mouse' as const },
      actions: [move, press, release],
    }
    await this.browser.act([pointer], this.place)
  }

  /** Taps until the field shows the cursor: a page that is just coming up may miss a tap. */
  async write(kind: string, words: string, text: string): Promise<void> {
    await eventually(
      async () => {
        await this.tap(kind, words)
        return this.browser.run(hasCursor(kind, words), this.place) as Promise<boolean>
      },
      () => `No tap brought the cursor to: ${kind} "${words}"`,
    )
    await this.type(text)
  }

  /** Presses the key of each letter, once a field shows the cursor. */
  async type(text: string): Promise<void> {
    await eventually(
      () => this.browser.run(hasCursor('*', ''), this.place) as Promise<boolean>,
      () => `No field had the cursor for: ${text}`,
    )
    const actions = [...text.replaceAll('\n', ENTER)].flatMap((value) => [
      { type: 'keyDown', value },
      { type: 'keyUp', value },
    ])
    await this.browser.act([{ type: 'key', id: 'keyboard', actions }], this.place)
  }
}

const ENTER = '\uE007'
/** Whoever taps again sooner taps twice. */
const NEXT_TAP_MS = 2000

const WORDS = `
  const has = ({ ariaLabel, placeholder, value, innerText }, words) =>
    [ariaLabel, placeholder, value, innerText].join(' ').includes(words)`

const hasCursor = (kind: string, words: string) => `${WORDS}
  const field = document.activeElement
  const isField = field.isContentEditable || 'value' in field
  const isMeant = field.matches(${JSON.stringify(kind)}) && has(field, ${JSON.stringify(words)})
  return document.hasFocus() && isField && isMeant`

const find = (kind: string, words: string) => `${WORDS}
  for (const element of document.querySelectorAll(${JSON.stringify(kind)})) {
    if (!has(element, ${JSON.stringify(words)})) continue
    element.scrollIntoView({ block: 'nearest' })
    const { left, top, width, height } = element.getBoundingClientRect()
    const [x, y] = [Math.round(left + width / 2), Math.round(top + height / 2)]
    const met = document.elementFromPoint(x, y)
    if (met && (element.contains(met) || met.contains(element))) return { x, y }
  }
  return null`
