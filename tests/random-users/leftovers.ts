import type { BrowserContext, CDPSession, Page, Request } from '@playwright/test'
import { expect } from '../orbel-app'

declare global {
  interface Window {
    /** The kind and place of each timer that runs, by its number. */
    runningTimers: Map<number, string>
  }
}

/** Runs in a page before the app does. */
function followTimers(): void {
  const timers = new Map<number, string>()
  const { setTimeout, clearTimeout, setInterval } = window
  const follow = (kind: string, id: number) => {
    const place = new Error().stack?.split('\n')[3]?.match(/[^/]+:\d+:\d+/)?.[0]
    timers.set(id, `${kind} of ${place}`)
    return id
  }
  const stop = (id?: number) => {
    if (id !== undefined) timers.delete(id)
    clearTimeout(id)
  }
  Object.assign(window, {
    runningTimers: timers,
    setTimeout(action: (...values: unknown[]) => void, delay?: number, ...values: unknown[]) {
      const id: number = setTimeout(() => {
        timers.delete(id)
        action(...values)
      }, delay)
      return follow('timeout', id)
    },
    setInterval: (action: () => void, delay?: number, ...values: []) =>
      follow('interval', setInterval(action, delay, ...values)),
    clearTimeout: stop,
    clearInterval: stop,
  })
}

/** These last as long as the page, and so keep whatever listens to them. */
const LASTING = ['window', 'document', 'visualViewport']

/** How many there are of each thing, by its kind and place. */
type Counts = Map<string, number>

/** What the app has going: timers, requests, listeners, sockets and frames. */
export class Leftovers {
  private readonly requests = new WeakMap<Page, Set<Request>>()

  private constructor(context: BrowserContext) {
    const watch = (page: Page) => {
      const requests = new Set<Request>()
      this.requests.set(page, requests)
      page.on('request', (request) => requests.add(request))
      page.on('requestfinished', (request) => requests.delete(request))
      page.on('requestfailed', (request) => requests.delete(request))
      // What a page has sent in its last moment ends unheard.
      page.on('domcontentloaded', () => requests.clear())
    }
    context.pages().forEach(watch)
    context.on('page', watch)
  }

  /** Before the app is opened. */
  static async follow(context: BrowserContext): Promise<Leftovers> {
    await context.addInitScript(followTimers)
    return new Leftovers(context)
  }

  /** What it has going once it has loaded all that it loads by itself. */
  async whenSettled(page: Page): Promise<Counts> {
    let counts: Counts = new Map()
    const isAsBefore = async () => {
      const before = counts
      counts = await this.count(page)
      return this.requestsOf(page).length === 0 && excess(counts, before).length === 0
    }
    await expect.poll(isAsBefore, { intervals: [3000] }).toBe(true)
    return counts
  }

  /** What there is now, and was not then. */
  async beyond(before: Counts, page: Page): Promise<string[]> {
    return excess(await this.count(page), before)
  }

  private requestsOf(page: Page): string[] {
    const requests = this.requests.get(page) ?? []
    return [...requests].map((request) => `request for ${new URL(request.url()).pathname}`)
  }

  private async count(page: Page): Promise<Counts> {
    const browser = await page.context().newCDPSession(page)
    const all = [
      ...(await page.evaluate(() => [...window.runningTimers.values()])),
      ...this.requestsOf(page),
      ...(await listeners(browser)),
      ...(await openSockets(browser)),
      ...page.frames().map(() => 'frame'),
    ]
    await browser.detach()
    const counts: Counts = new Map()
    for (const one of all) counts.set(one, (counts.get(one) ?? 0) + 1)
    return counts
  }
}

const excess = (now: Counts, before: Counts): string[] =>
  [...now.keys()].filter((what) => (now.get(what) ?? 0) > (before.get(what) ?? 0))

async function evaluate(browser: CDPSession, expression: string): Promise<string> {
  const { result } = await browser.send('Runtime.evaluate', { expression })
  return result.objectId ?? ''
}

async function listeners(browser: CDPSession): Promise<string[]> {
  // Playwright listens as well, but its scripts have no address.
  const scripts = new Map<string, string>()
  browser.on('Debugger.scriptParsed', ({ scriptId, url }) => {
    if (url.startsWith('http')) scripts.set(scriptId, new URL(url).pathname)
  })
  await browser.send('Debugger.enable')
  const found: string[] = []
  for (const target of LASTING) {
    const objectId = await evaluate(browser, target)
    const { listeners } = await browser.send('DOMDebugger.getEventListeners', { objectId })
    for (const { type, scriptId, lineNumber, columnNumber } of listeners) {
      const place = `${scripts.get(scriptId)}:${lineNumber + 1}:${columnNumber + 1}`
      if (scripts.has(scriptId)) found.push(`listener for ${type} on the ${target} of ${place}`)
    }
  }
  return found
}

async function openSockets(browser: CDPSession): Promise<string[]> {
  const prototypeObjectId = await evaluate(browser, 'WebSocket.prototype')
  const { objects } = await browser.send('Runtime.queryObjects', { prototypeObjectId })
  const { result } = await browser.send('Runtime.callFunctionOn', {
    objectId: objects.objectId,
    functionDeclaration: `function () {
      return this.filter(({ readyState }) => readyState <= WebSocket.OPEN).map(({ url }) => url)
    }`,
    returnByValue: true,
  })
  return result.value.map((url: string) => `socket to ${new URL(url).pathname}`)
}
