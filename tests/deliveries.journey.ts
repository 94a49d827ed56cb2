import type { Page } from '@playwright/test'
import { button, expect, signIn, test, write } from './orbel-app'

const delivery = (page: Page, name: RegExp) => page.getByRole('button', { name })

async function ask(page: Page, text: string): Promise<void> {
  await signIn(page)
  await button(page, 'New chat').first().tap()
  await write(page, text)
}

test('a delivered file opens over the chat, and Back closes it', async ({ page }) => {
  await ask(page, '/play artifact')
  await delivery(page, /^report\.md/)
    .first()
    .tap()
  const file = page.getByRole('dialog')
  await expect(file.getByRole('heading', { name: 'Trip report' })).toBeVisible()
  await expect(file.getByRole('cell', { name: 'Chapel to inn' })).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(file).toBeHidden()
  await expect(page.getByText('The report is ready:', { exact: true })).toBeVisible()
})

test('a pack is looked through, and what the user says of it goes to the agent', async ({
  page,
}) => {
  await ask(page, '/play pack')
  await delivery(page, /Postcards from the hills/).tap()
  const pack = page.getByRole('dialog')
  await pack.getByRole('button', { name: 'dusk' }).tap()
  await expect(pack.getByText('2 / 2')).toBeVisible()
  await pack.getByRole('button', { name: 'Comments' }).tap()
  await pack.getByRole('textbox').fill('More red, please.')
  await pack.getByRole('button', { name: 'Hand to Orbel' }).tap()
  await expect(pack).toBeHidden()
  await expect(page.getByRole('textbox')).toHaveValue(/Postcards from the hills/)

  await button(page, 'Send').tap()
  await delivery(page, /Postcards from the hills/).tap()
  await pack.getByRole('button', { name: 'Comments' }).tap()
  await expect(pack.getByText('More red, please.')).toBeVisible()
})
