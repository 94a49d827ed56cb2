import { button, expect, openModule, signIn, test, write } from './orbel-app'
import { playPhone } from './played-phone'

test('on a phone, what was written and delivered is kept in its files', async ({ page }) => {
  const phone = await playPhone(page)
  await page.goto('/')
  await button(page, 'Agree').tap()
  await signIn(page)
  await button(page, 'New chat').first().tap()
  await write(page, '/play artifact')
  const file = page.getByRole('button', { name: /^report\.md Workspace/ })
  const text = page.getByRole('dialog').getByRole('heading', { name: 'Trip report' })
  await file.tap()
  await expect(text).toBeVisible()
  expect(phone.calls).toContain('FileTransfer.downloadFile')
  await page.keyboard.press('Escape')
  await expect(text).toBeHidden()

  await page.reload()
  await page.locator('.m-session-row', { hasText: '/play artifact' }).tap()
  await file.tap()
  await expect(text).toBeVisible()
})

test("a link leads to its mini program, and the phone's Back step by step out of the app", async ({
  page,
}) => {
  const phone = await playPhone(page)
  const goBack = () => phone.tell('App', 'backButton', { canGoBack: false })
  const title = page.getByRole('banner').getByRole('heading', { level: 1 })
  await page.goto('/')
  await button(page, 'Agree').tap()
  await signIn(page)
  await phone.tell('App', 'appUrlOpen', { url: 'orbel://miniprog/habits' })
  // The first start asks for consent, above the page of the program: both have its name.
  const program = page.getByRole('heading', { name: 'Habits' }).first()
  await expect(program).toBeVisible()
  await goBack()
  await expect(program).toBeHidden()

  await openModule(page, 'Settings')
  await button(page, 'Delete Account').tap()
  await expect(title).toHaveText('Delete Account')
  await goBack()
  await expect(title).toHaveText('Settings')
  await goBack()
  await expect(title).toHaveText('Chat')
  await goBack()
  await expect(page.getByText('Press back again to exit')).toBeVisible()
  expect(phone.calls).not.toContain('App.exitApp')
  // A machine that stops for a moment lets the time for the second press pass, as users do.
  const pressAgain = async () => {
    await goBack()
    return phone.calls
  }
  await expect.poll(pressAgain).toContain('App.exitApp')
})
