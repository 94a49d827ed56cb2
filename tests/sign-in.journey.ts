import { expect, signIn, test } from './orbel-app'

test('signing in leads to the modules, and a reload stays signed in', async ({ page }) => {
  await signIn(page)
  for (const module of ['Chat', 'Notes', 'Mini programs', 'Settings']) {
    await expect(page.getByRole('button', { name: module, exact: true }).last()).toBeVisible()
  }
  await page.reload()
  await expect(page.getByRole('navigation')).toBeVisible()
})

test('no secret stands in local storage', async ({ page }) => {
  const answer = page.waitForResponse('**/api/client/login')
  await signIn(page)
  const { accessToken, liteLlmKey } = await (await answer).json()
  const stored = await page.evaluate(() => JSON.stringify(localStorage))
  for (const secret of [accessToken, liteLlmKey].filter(Boolean)) {
    expect(stored).not.toContain(secret)
  }
})
