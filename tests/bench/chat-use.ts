import { expect, type Page } from '@playwright/test'
import { LONG_CHAT, SHORT_CHAT } from './planted-state'
import { median, type Result } from './result'

const OPENINGS = 5
const KEYS = 40

/** Opening a chat, and writing the next message while a long reply comes in. */
export async function measureChats(page: Page): Promise<Result[]> {
  const short = await openingTime(page, SHORT_CHAT, 'answer 20')
  const long = await openingTime(page, LONG_CHAT, 'answer 2000')

  await openChat(page, SHORT_CHAT)
  const quietKey = await keyTimes(page)
  await page.getByRole('textbox').fill('/play long 300')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByRole('button', { name: 'Stop' }).first().waitFor()
  const workedFor = await watchWork(page)
  const begin = performance.now()
  const streamingKey = await keyTimes(page)
  const busy = (await workedFor()) / (performance.now() - begin)
  await page.getByRole('textbox').fill('')
  await page.getByRole('button', { name: 'Stop' }).first().click()
  await leaveChat(page)

  return [
    { what: 'Opening a chat of 20 messages', measured: short, unit: 'ms', limit: 300 },
    { what: 'The same with 2,000 messages', measured: long / short, unit: '×', limit: 2 },
    { what: 'A typed letter, until it shows', measured: quietKey, unit: 'ms', limit: 32 },
    { what: 'The same while a reply comes in', measured: streamingKey, unit: 'ms', limit: 50 },
    { what: 'Work of the page meanwhile', measured: busy * 100, unit: '%', limit: 50 },
  ]
}

export async function openChat(page: Page, title: string): Promise<void> {
  await page.getByText(title, { exact: true }).click()
  await expect(page.getByRole('heading', { name: title })).toBeVisible()
}

export async function leaveChat(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Chats', exact: true }).click()
}

async function openingTime(page: Page, title: string, lastWords: string): Promise<number> {
  const times: number[] = []
  for (let n = 0; n < OPENINGS; n++) {
    const begin = performance.now()
    await page.getByText(title, { exact: true }).click()
    await page.getByText(lastWords).last().waitFor()
    times.push(performance.now() - begin)
    await leaveChat(page)
  }
  return median(times)
}

/** The time from a key to the next picture that the screen can show. */
async function keyTimes(page: Page): Promise<number> {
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

/** Starts a watch that tells how many milliseconds the page has worked. */
async function watchWork(page: Page): Promise<() => Promise<number>> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable')
  const worked = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1000
  }
  const before = await worked()
  return async () => (await worked()) - before
}
