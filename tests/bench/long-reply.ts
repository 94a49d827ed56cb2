import type { Browser } from '@playwright/test'
import { startTestServer } from '../../server/test-server'
import { button, signIn, write } from '../orbel-app'
import { median, type Result } from './result'

const REPLIES = 3
/** Its last texts are drawn as markdown by then. */
const DRAWN_MS = 2000

/** How long the page has no ear for the user, at most, while 75 KB are written and drawn. */
export async function measureLongReply(browser: Browser): Promise<Result[]> {
  const server = await startTestServer({ pages: 'built', modelPace: 0.05 })
  const page = await browser.newPage({
    baseURL: server.url,
    viewport: { width: 390, height: 844 },
    hasTouch: true,
  })
  try {
    await signIn(page)
    await button(page, 'New chat').first().tap()
    await write(page, 'Hello')
    await page.waitForTimeout(DRAWN_MS)
    const longest: number[] = []
    for (let n = 0; n < REPLIES; n++) {
      await write(page, '/play long 350')
      const stop = button(page, 'Stop generation')
      await stop.waitFor()
      // Not sooner: what finds and presses the buttons here works in the page, too.
      const longestTask = await page.evaluateHandle(watchTasks)
      await stop.waitFor({ state: 'hidden', timeout: 120_000 })
      await page.waitForTimeout(DRAWN_MS)
      longest.push(await longestTask.evaluate((measured) => measured()))
    }
    return [
      {
        what: 'Longest task while 75 KB come in',
        measured: median(longest),
        unit: 'ms',
        limit: 50,
      },
    ]
  } finally {
    await page.close()
    await server.stop()
  }
}

/** Browsers report tasks of 50 ms and more. */
function watchTasks(): () => number {
  const durations = [0]
  const observer = new PerformanceObserver((list) =>
    durations.push(...list.getEntries().map(({ duration }) => duration)),
  )
  observer.observe({ type: 'longtask' })
  return () => {
    observer.disconnect()
    return Math.max(...durations)
  }
}
