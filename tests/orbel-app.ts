import { test as base, expect, type Locator, type Page } from '@playwright/test'
import type { OrbelServer } from '../server/orbel-server'
import { DEMO_PASSWORD, startTestServer } from '../server/test-server'

interface Fixtures {
  /** How fast the agents write: 1 is lifelike, 0 at once. */
  modelPace: number
  server: OrbelServer
  /** The newest code that the server sent to a phone. */
  smsCode: (phone: string) => string | undefined
}

/**
 * A fast machine taps again before a user has seen what the last tap did, and the app takes two such taps
 * in one place for a double tap. So each tap of a finger counts as made a second later than it was.
 */
export function tapUnhurried(): void {
  let taps = 0
  const delay = (event: MouseEvent) => {
    if (!(event instanceof PointerEvent) || event.pointerType !== 'touch') return
    taps += 1
    Object.defineProperty(event, 'timeStamp', { value: event.timeStamp + taps * 1000 })
  }
  window.addEventListener('click', delay, { capture: true })
}

/**
 * Leaves the browser only what the oldest web views have that the app runs in: what uses newer things
 * fails here too.
 */
export function forgetNewerThings(): void {
  const iterator = Object.getPrototypeOf(Object.getPrototypeOf([].values()))
  const newerThings: [object, string[]][] = [
    [AbortSignal, ['any']],
    [Array, ['fromAsync']],
    [iterator, ['filter', 'find', 'flatMap', 'forEach', 'map', 'some', 'take', 'toArray']],
    [Map, ['groupBy']],
    [Object, ['groupBy']],
    [Promise, ['try', 'withResolvers']],
    [Set.prototype, ['difference', 'intersection', 'isSubsetOf', 'isSupersetOf', 'union']],
    // Playwright needs `URL.parse` where it stands in for a socket.
    [URL, ['canParse']],
    [URLSearchParams.prototype, ['size']],
  ]
  for (const [owner, names] of newerThings) {
    for (const name of names) Reflect.deleteProperty(owner, name)
  }
}

/** Runs in a page before the app does: somebody speaks all the time. */
export function playMicrophone(): void {
  navigator.mediaDevices.getUserMedia = async () => {
    const context = new AudioContext()
    const tone = new OscillatorNode(context)
    const microphone = new MediaStreamAudioDestinationNode(context)
    tone.connect(microphone)
    tone.start()
    return microphone.stream
  }
}

/** Nobody tells the app that the user's last words were the last: it waits for more. */
export const withholdLastWords = (page: Page) =>
  page.routeWebSocket(/speech/, (socket) => {
    const service = socket.connectToServer()
    socket.onMessage((message) => {
      if (typeof message !== 'string') service.send(message)
    })
  })

/** Each journey has the built app and a server of its own. */
export const test = base.extend<Fixtures>({
  modelPace: [0, { option: true }],
  server: async ({ modelPace }, use) => {
    const server = await startTestServer({ pages: 'built', modelPace })
    await use(server)
    await server.stop()
  },
  baseURL: async ({ server }, use) => use(server.url),
  context: async ({ context }, use) => {
    await context.addInitScript(forgetNewerThings)
    await context.addInitScript(tapUnhurried)
    await use(context)
    // A route that still waits for an answer fails now, and would end the whole run with that. It is told at
    // once; the page's own answer may never come.
    for (const page of context.pages())
      page.unrouteAll({ behavior: 'ignoreErrors' }).catch(() => {})
  },

  // The server has no SMS: its codes appear on the console, which a journey shares with it.
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the needed fixtures from here
  smsCode: async ({}, use) => {
    const { log } = console
    const lines: string[] = []
    console.log = (line) => lines.push(String(line))
    await use((phone) => lines.findLast((line) => line.includes(phone))?.match(/\d{6}$/)?.[0])
    console.log = log
  },
})

export { expect }

/** Signs in on the first page, by the way a user takes. */
export async function signIn(page: Page, username = 'demo', password = DEMO_PASSWORD, start = '/') {
  await page.goto(start)
  await page.getByRole('radio', { name: 'Password' }).check()
  await page.getByPlaceholder('Username').fill(username)
  await page.getByPlaceholder('Password').fill(password)
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: 'Sign in', exact: true }).tap()
  await expect(page.getByRole('navigation')).toBeVisible({ timeout: 30_000 })
}

export const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

/** Sends a message in the open chat. */
export async function write(page: Page, text: string): Promise<void> {
  await page.locator('.m-composer-idle').tap()
  await page.getByRole('textbox').fill(text)
  await button(page, 'Send').tap()
}

/**
 * Opens the form in which the only question of a chat is written anew. A long reply pushes it so far away
 * that the page doesn't draw it.
 */
export async function editQuestion(page: Page): Promise<void> {
  const edit = button(page, 'Edit and regenerate')
  await page.locator('.m-message').last().hover()
  await expect(async () => {
    await page.mouse.wheel(0, -2000)
    await expect(edit).toBeInViewport({ timeout: 1000 })
  }).toPass()
  await edit.tap()
}

/** Goes to one of the modules at the foot of the screen. */
export const openModule = (page: Page, name: 'Chat' | 'Notes' | 'Mini programs' | 'Settings') =>
  page.getByRole('navigation').getByRole('button', { name }).tap()

/**
 * Answers a question that allows something. It takes no tap that was meant for what was there before, so
 * it may need a second one. Another question may follow in its place.
 */
export async function answerQuestion(question: Locator, choice: string): Promise<void> {
  const answer = question.getByRole('button', { name: choice, exact: true })
  await expect(answer).toBeVisible()
  const same = question.filter({ hasText: (await question.textContent()) ?? '' })
  await expect(async () => {
    if (await same.isVisible()) await answer.tap({ timeout: 1000 })
    await expect(same).toHaveCount(0, { timeout: 1000 })
  }).toPass()
}

/** Answers what a mini program asks. */
export const answerProgram = (page: Page, choice: string) =>
  answerQuestion(page.getByRole('alertdialog'), choice)

/** Whether a tap would meet it: nothing covers it. */
const isAtHand = (target: Locator) =>
  target.evaluateAll(([element]) => {
    if (!element) return false
    const { left, top, width, height } = element.getBoundingClientRect()
    return element.contains(document.elementFromPoint(left + width / 2, top + height / 2))
  })

/** By the foot of the screen, or by Back from wherever that is covered. */
export async function goHome(page: Page): Promise<void> {
  const chat = page.getByRole('navigation').getByRole('button', { name: 'Chat' })
  await page.context().setOffline(false)
  await expect(async () => {
    if (!page.url().startsWith('http')) await page.goto('/')
    await expect(page.getByRole('button').first()).toBeVisible()
    if (await page.getByRole('radio', { name: 'Password' }).isVisible()) await signIn(page)
    if (!(await isAtHand(chat))) await page.goBack()
    await chat.tap({ timeout: 5000 })
    await page.getByRole('tab', { name: 'This device' }).tap({ timeout: 5000 })
    const archive = page.getByRole('button', { name: 'Archived', pressed: true })
    if (await archive.isVisible()) await archive.tap({ timeout: 5000 })
    await expect(button(page, 'New chat').first()).toBeVisible({ timeout: 5000 })
    expect(await isAtHand(chat)).toBe(true)
  }).toPass({ timeout: 90_000 })
}
