import type { Page } from '@playwright/test'
import type { OrbelServer } from '../../server/orbel-server'
import { expect } from '../orbel-app'

interface Target {
  name: string
  x: number
  y: number
}

interface Wish {
  /** From 0 to below 1: which of the things that there are. */
  choice: number
  /** What to leave alone as long as there is anything else. */
  known: string[]
}

/** Runs in the page. Gives one of the things that take a tap, if there is any. */
function findTarget({ choice, known }: Wish): Target | undefined {
  const kinds =
    'a, button, input, select, textarea, summary, label, iframe, [role], [tabindex], [contenteditable=true]'
  const targets = [...document.querySelectorAll(kinds)].flatMap((element) => {
    const { left, top, width, height } = element.getBoundingClientRect()
    const [x, y] = [left + width / 2, top + height / 2]
    const hit = document.elementFromPoint(x, y)
    if (!hit || !(element.contains(hit) || hit.contains(element))) return []
    if (element.matches(':disabled, [role=status], [role=main], [role=img]')) return []
    const label = element.closest('label') ?? element
    const name = element.getAttribute('aria-label') ?? label.textContent ?? ''
    return [{ name: name.trim().slice(0, 40) || element.tagName, x, y }]
  })
  const fresh = targets.filter(({ name }) => !known.includes(name))
  const wanted = fresh.length > 0 ? fresh : targets
  return wanted[Math.floor(choice * wanted.length)]
}

/** What would leave the test without its account, its program or its language. */
const SPARED = /^(Delete Account|Delete mini program|中文)/

/** What nobody should read: the end of a screen, and what the code failed to put into words. */
const BROKEN = /This screen stopped working|\bTypeError\b|\[object |\bundefined\b|\bNaN\b/

const KEYS = ['Tab', 'Tab', 'Enter', 'Escape', 'ArrowDown', 'ArrowLeft', 'Backspace', 'Control+a']
const TEXTS = ['hello', '你好', '[[', '| a |\n', '/play ', '$x^2$', '<b>', '  ', '\n', '# ']
const FAULTS = [{ status: 500 }, { status: 503 }, { delayMs: 2000 }, { dropAfterBytes: 100 }]

/** Does one thing after the other without any plan. */
export class RandomUser {
  readonly done: string[] = []
  private readonly known: string[] = []

  constructor(
    private readonly server: OrbelServer,
    private readonly random: (limit: number) => number,
  ) {}

  async act(page: Page): Promise<void> {
    const { tap, hold, press, type, scroll, goBack, spoilAnswers, changeConnection } = this
    const actions = [
      ...[tap, tap, tap, tap, tap, tap, tap, tap, tap, tap, hold, press, press, type, type],
      ...[scroll, goBack, spoilAnswers, changeConnection],
    ]
    await this.choose(actions).call(this, page)
    await page.waitForTimeout(this.choose([0, 20, 100, 400]))
  }

  private choose<Choice>(choices: Choice[]): Choice {
    return choices[this.random(choices.length)] as Choice
  }

  private async target(page: Page): Promise<Target> {
    const choice = this.random(1000) / 1000
    // Curious now and then: else they would stay where there is most to tap, in the lists.
    const known = this.random(2) === 0 ? this.known : []
    let target: Target | undefined
    await expect(async () => {
      // Back has led out of the app.
      if (!page.url().startsWith('http')) {
        await page.context().setOffline(false)
        await page.goto('/')
      }
      expect(await page.getByText(BROKEN).allTextContents()).toEqual([])
      target = await page.evaluate(findTarget, { choice, known })
      expect(target, 'Something on the screen can be tapped').toBeDefined()
    }).toPass({ timeout: 60_000 })
    const found = target as Target
    this.known.push(found.name)
    return found
  }

  private async tap(page: Page): Promise<void> {
    const { name, x, y } = await this.target(page)
    if (SPARED.test(name)) return
    this.done.push(`tap ${name}`)
    await page.touchscreen.tap(x, y)
  }

  private async hold(page: Page): Promise<void> {
    const { name, x, y } = await this.target(page)
    this.done.push(`hold ${name}`)
    await page.mouse.click(x, y, { button: 'right' })
  }

  /** Keys also press buttons, and choose a language. */
  private async mayUseKeys(page: Page): Promise<boolean> {
    const focused = await page.evaluate(() => {
      const element = document.activeElement
      return element?.matches('[type=radio]') ? null : (element?.textContent ?? '')
    })
    return focused !== null && !SPARED.test(focused.trim())
  }

  private async press(page: Page): Promise<void> {
    const key = this.choose(KEYS)
    if (!(await this.mayUseKeys(page))) return
    this.done.push(`press ${key}`)
    await page.keyboard.press(key)
  }

  private async type(page: Page): Promise<void> {
    const text = this.choose(TEXTS)
    if (!(await this.mayUseKeys(page))) return
    this.done.push(`type ${JSON.stringify(text)}`)
    await page.keyboard.type(text)
  }

  private async scroll(page: Page): Promise<void> {
    const distance = this.random(1200) - 600
    this.done.push(`scroll by ${distance}`)
    await page.mouse.wheel(0, distance)
  }

  private async goBack(page: Page): Promise<void> {
    this.done.push('go back')
    await page.goBack()
  }

  private async spoilAnswers(): Promise<void> {
    const fault = { path: '/api', times: 3, ...this.choose(FAULTS) }
    this.done.push(`have answers spoilt: ${JSON.stringify(fault)}`)
    this.server.faults.add(fault)
  }

  private async changeConnection(page: Page): Promise<void> {
    const isOffline = this.random(2) === 0
    this.done.push(isOffline ? 'lose the connection' : 'have a connection')
    await page.context().setOffline(isOffline)
  }
}
