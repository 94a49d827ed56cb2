import { expect, type Page } from '@playwright/test'
import { countWaits, untilShown, watchWork } from './page-work'
import { LONG_CHAT, SHORT_CHAT } from './planted-state'
import { median, type Result } from './result'

const OPENINGS = 5
const KEYS = 40
/** One that the other measurements leave alone. */
const UNSEEN_CHAT = 'Chat 15'

/** Opening a chat, and writing the next message while a long reply comes in. */
export async function measureChats(page: Page): Promise<Result[]> {
  await untilShown(page, UNSEEN_CHAT)
  const waits = await countWaits(page, () => tapChat(page, UNSEEN_CHAT, 'was answer 4.'))
  await page.waitForTimeout(DOUBLE_TAP_MS)
  await leaveChat(page)
  const opening = await openingWork(page, LONG_CHAT, 'was answer 2000.')

  await openChat(page, SHORT_CHAT)
  const quietKey = await keyTime(page)
  await page.getByRole('textbox').fill('/play long 300')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByRole('button', { name: 'Stop' }).first().waitFor()
  const worked = await watchWork(page)
  const begin = performance.now()
  const streamingKey = await keyTime(page)
  const busy = (await worked()) / (performance.now() - begin)
  await page.getByRole('textbox').fill('')
  await page.getByRole('button', { name: 'Stop' }).first().click()
  await leaveChat(page)

  return [
    { what: 'Answers waited for in a chat never seen', measured: waits, unit: '', limit: 3 },
    { what: 'Work to open a chat of 2,000 messages', measured: opening, unit: 'ms', limit: 100 },
    { what: 'A typed letter, until it shows', measured: quietKey, unit: 'ms', limit: 32 },
    {
      what: 'The same while a reply comes in',
      measured: streamingKey / quietKey,
      unit: '×',
      limit: 2,
    },
    { what: 'Work of the page meanwhile', measured: busy * 100, unit: '%', limit: 50 },
  ]
}

export async function openChat(page: Page, title: string): Promise<void> {
  await page.getByText(title, { exact: true }).first().tap()
  await expect(page.getByRole('heading', { name: title })).toBeVisible()
}

export async function leaveChat(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Chats', exact: true }).click()
}

async function tapChat(page: Page, title: string, lastWords: string): Promise<void> {
  // A real tap would wait for the list to stand still.
  await page.getByText(title, { exact: true }).first().dispatchEvent('click')
  await untilShown(page, lastWords)
}

/** The app ignores the second half of a double tap. */
const DOUBLE_TAP_MS = 500

async function openingWork(page: Page, title: string, lastWords: string): Promise<number> {
  const times: number[] = []
  for (let n = 0; n < OPENINGS; n++) {
    const worked = await watchWork(page)
    await tapChat(page, title, lastWords)
    times.push(await worked())
    await page.waitForTimeout(DOUBLE_TAP_MS)
    await leaveChat(page)
  }
  return Math.min(...times)
}

/** The time from a key to the next picture that the screen can show. */
async function keyTime(page: Page): Promise<number> {
  await page.locator('.m-composer-idle, .m-composer-input').click()
  await page.evaluate(() => {
    const times: number[] = []
    Object.assign(window, { keyTimes: times })
    document.addEventListener('keydown', ({ timeStamp }) => {
      requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - timeStamp)))
    })
  })
  await page.keyboard.type('a'.repeat(KEYS), { delay: 40 })
  const times = await page.evaluate(() => (window as unknown as { keyTimes: number[] }).keyTimes)
  return median(times)
}
