import { DEMO_PASSWORD } from '../server/test-server'
import { button, expect, signIn, test } from './orbel-app'

test('the address of a shared chat leads to a chat of one’s own, once', async ({ page }) => {
  await signIn(page, 'demo', DEMO_PASSWORD, '/s/bread-without-kneading?fork=1')
  await button(page, 'Continue in the cloud').tap()
  await expect(page.getByRole('main')).toContainText('eighteen hours')
  await page.reload()
  await expect(page.locator('.m-session-row', { hasText: 'Bread' })).toBeVisible()
  await expect(page.getByRole('dialog')).toBeHidden()
})
