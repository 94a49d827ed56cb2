import { addToNote, openRow } from './notes-app'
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

test('a part of the app that could not be loaded comes with the next try', async ({ page }) => {
  await signIn(page)
  await page.route('**/assets/VaultEditor*', (route) => route.abort())
  await openModule(page, 'Notes')
  await button(page, 'New note').tap()
  await page.getByPlaceholder('Note name').fill('Trees')
  await button(page, 'Create').tap()
  await expect(page.getByText("couldn't be loaded")).toBeVisible()
  await page.unroute('**/assets/VaultEditor*')
  await button(page, 'Try again').tap()
  await openModule(page, 'Notes')
  await openRow(page, 'Trees')
  await button(page, 'Edit').tap()
  await addToNote(page, 'Apple')
})
