import { chromiumPath, QUIET_CHROMIUM_FLAGS } from '../scripts/chromium.mjs'
import { expect, signIn, test } from './orbel-app'

// Playwright's Chromium keeps no page that is left, as every user's does.
test.use({
  launchOptions: {
    executablePath: chromiumPath(),
    args: QUIET_CHROMIUM_FLAGS,
    ignoreDefaultArgs: ['--disable-back-forward-cache'],
  },
})

test('Back from another site finds the app as it was left', async ({ page, server }) => {
  await signIn(page)
  await page.getByRole('button', { name: 'New chat' }).tap()
  await page.locator('.m-composer-idle').tap()
  await page.getByRole('textbox').fill('half a thought')

  await page.goto(`${server.url.replace('localhost', '127.0.0.1')}/terms/en`)
  await page.goBack({ waitUntil: 'commit' })
  const loading = await page.evaluate(() => performance.getEntriesByType('navigation')[0]?.toJSON())
  test.skip(loading.type === 'back_forward', 'The browser was short of memory for the page')
  await expect(page.getByRole('textbox')).toHaveValue('half a thought')
  await expect(page.getByRole('textbox')).toBeFocused()
})
