import { button, expect, openModule, signIn, test } from './orbel-app'

test('a note that an agent in the cloud wrote is found once the notes are synced', async ({
  page,
}) => {
  await signIn(page)
  await button(page, 'New chat').first().tap()
  await button(page, 'Draft a note').tap()
  await page.getByRole('textbox').press('End')
  await page.getByRole('textbox').pressSequentially('three apple trees')
  await button(page, 'Send').tap()

  const note = button(page, 'three apple trees')
  const missing = page.waitForEvent('dialog')
  const tap = note.tap()
  const told = await missing
  expect(told.message()).toContain('turn on Notes sync')
  await told.accept()
  await tap

  await page.getByRole('button', { name: /^Sync: Off/ }).tap()
  await page.getByRole('switch', { name: 'Sync', exact: true }).tap()
  await openModule(page, 'Chat')
  await note.tap()
  await expect(page.getByRole('heading', { name: 'Decided' })).toBeVisible()
})

test('the title of a chat leads to the others', async ({ page }) => {
  await signIn(page)
  await page.locator('.m-session-row', { hasText: 'Pay off' }).tap()
  await page.getByRole('banner').getByTitle('Chats').tap()
  await page.getByRole('dialog').getByText('Three days in Lisbon').tap()
  await expect(page.getByRole('heading', { level: 1 })).toContainText('Three days in Lisbon')
  await expect(page.getByRole('article').last()).toContainText('Swap Saturday and Sunday')
})
