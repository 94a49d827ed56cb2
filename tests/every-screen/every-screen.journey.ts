import type { Page } from '@playwright/test'
import { expect, test } from '../orbel-app'
import { accessibilityFaults } from './accessibility-faults'
import { layoutFaults } from './layout-faults'
import { type Look, WALKS } from './screens'

/** `PICTURES=folder npx playwright test tests/every-screen` keeps all that is seen on the way. */
const { PICTURES } = process.env

const USUAL_TEXT_PX = 16
const LARGE_TEXT_PX = 2 * USUAL_TEXT_PX

/** What opens on the small phone keeps its place there; on the usual one other words fit into a line. */
const SMALL_PHONE = { width: 360, height: 640 }
const USUAL_PHONE = { width: 390, height: 844 }

/** A screen may still be moving; and what is wrong with one says nothing of the next. */
const expectSoon = expect.configure({ soft: true })

test.use({ viewport: SMALL_PHONE, contextOptions: { reducedMotion: 'reduce' } })

async function setTheme(page: Page, theme: 'light' | 'dark'): Promise<void> {
  await page.emulateMedia({ colorScheme: theme })
  await expect(page.locator('html')).toHaveAttribute('data-theme', theme)
}

/**
 * The app learns of its new width with the next frame, and takes it for a phone that was turned: it
 * closes the keyboard. A fast machine has begun to write by then, and its next key is lost.
 */
async function resize(page: Page, phone: typeof SMALL_PHONE): Promise<void> {
  await page.setViewportSize(phone)
  await page.evaluate(
    (width) =>
      new Promise<void>((resolve) => {
        const check = () => (innerWidth === width ? resolve() : requestAnimationFrame(check))
        requestAnimationFrame(check)
      }),
    phone.width,
  )
}

for (const [name, walk] of Object.entries(WALKS)) {
  test(`all can be read and reached, in large text, in light and in dark: ${name}`, async ({
    page,
  }) => {
    const browser = await page.context().newCDPSession(page)
    const setTextSize = (pixels: number) =>
      browser.send('Page.setFontSizes', { fontSizes: { standard: pixels, fixed: pixels } })
    const keepPicture = async (title: string) => {
      if (PICTURES) await page.screenshot({ path: `${PICTURES}/${title}.png` })
    }

    const look: Look = async (screen) => {
      for (const phone of [SMALL_PHONE, USUAL_PHONE]) {
        const title = `${screen}, large, ${phone.width} px`
        await resize(page, phone)
        await keepPicture(title)
        await expectSoon.poll(() => page.evaluate(layoutFaults), title).toEqual([])
      }
      // Large letters may be paler than small ones.
      await setTextSize(USUAL_TEXT_PX)
      for (const [theme, asksFor] of [
        ['light', 'all'],
        ['dark', 'colours'],
      ] as const) {
        await setTheme(page, theme)
        await keepPicture(`${screen}, ${theme}`)
        await expectSoon
          .poll(() => accessibilityFaults(page, asksFor), `${screen}, ${theme}`)
          .toEqual([])
      }
      await setTextSize(LARGE_TEXT_PX)
      await resize(page, SMALL_PHONE)
    }
    await setTextSize(LARGE_TEXT_PX)
    await walk(page, look)
  })
}
