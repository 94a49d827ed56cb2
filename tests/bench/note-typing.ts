import type { Browser, Page } from '@playwright/test'
import { startTestServer } from '../../server/test-server'
import { workFor } from './page-work'
import { median, type Result } from './result'

const KEYS = 40
const ROUNDS = 5

/** Typing in the middle of a note of a megabyte, beside the same in an editor without any extras. */
export async function measureNoteTyping(browser: Browser): Promise<Result[]> {
  const server = await startTestServer({ pages: 'dev' })
  const page = await browser.newPage({ baseURL: server.url, viewport: { width: 390, height: 844 } })
  try {
    await page.routeWebSocket('**', () => undefined)
    await page.goto('/')
    const ratios: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      const plain = await typingWork(page, 'plain')
      ratios.push((await typingWork(page, 'ours')) / plain)
    }
    return [
      {
        what: 'A key in a note of 1 MB, to a plain editor',
        measured: median(ratios),
        unit: '×',
        limit: 1.5,
      },
    ]
  } finally {
    await page.close()
    await server.stop()
  }
}

async function typingWork(page: Page, kind: 'ours' | 'plain'): Promise<number> {
  await page.evaluate(
    `import('/tests/bench/editor-page.tsx').then((it) => it.showEditor('${kind}'))`,
  )
  const scroller = page.locator('.cm-scroller')
  await scroller.evaluate((element) => {
    element.scrollTop = element.scrollHeight / 2
  })
  await page.getByText('Some words of a note').first().click()
  await page.keyboard.press('End')
  // The editor reads on, and draws what it has read, for a while.
  await page.keyboard.type('warm', { delay: 300 })
  return workFor(page, () => page.keyboard.type('x'.repeat(KEYS), { delay: 30 }))
}
