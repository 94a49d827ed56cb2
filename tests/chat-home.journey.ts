import type { Page } from '@playwright/test'
import { button, expect, signIn, test, write } from './orbel-app'

const titles = (page: Page) => page.locator('.m-session-title')
const chat = (page: Page, title: string) => page.locator('.m-session-row', { hasText: title })

/** Opens what can be done with a chat, as a long press does. */
async function act(page: Page, title: string, action: string): Promise<void> {
  await chat(page, title).click({ button: 'right' })
  await button(page, action).tap()
}

test('chats are pinned, put away and deleted, and stay so', async ({ page }) => {
  await signIn(page)
  await expect(titles(page)).toHaveCount(4)
  await act(page, 'Pay off', 'Pin')
  await expect(titles(page).first()).toContainText('Pay off')

  await act(page, 'Lisbon', 'Archive')
  await expect(titles(page)).toHaveCount(3)

  page.once('dialog', (question) => question.dismiss())
  await act(page, 'Pay off', 'Delete')
  await expect(button(page, 'Delete')).toBeHidden()
  await expect(titles(page)).toHaveCount(3)
  page.once('dialog', (question) => question.accept())
  await act(page, 'Pay off', 'Delete')
  await expect(titles(page)).toHaveCount(2)

  await page.reload()
  await expect(titles(page)).toHaveCount(2)
  await button(page, 'Archived').tap()
  await expect(titles(page)).toHaveText(['Three days in Lisbon with my parents'])
})

test('an orbel leads to its own chat, and a question to the butler back to where one was', async ({
  page,
}) => {
  await signIn(page)
  await page.getByRole('button', { name: /^Ada/ }).tap()
  await expect(page.getByText("Hi, I'm Ada.")).toBeVisible()
  // The second tap of an impatient user must not reach the avatar that leads to the settings.
  await button(page, 'Chats').dblclick()

  await chat(page, 'Pay off').tap()
  const heading = page.getByRole('banner').getByText(/Pay off/)
  await expect(heading).toBeVisible()
  await page.evaluate(() => {
    const detail = { question: 'What is new?' }
    document.dispatchEvent(new CustomEvent('orbel:ask-butler', { detail }))
  })
  await expect(page.getByRole('textbox')).toHaveValue('What is new?')
  await expect(heading).toBeHidden()
  await button(page, 'Chats').tap()
  await expect(heading).toBeVisible()
})

test('without the server the home shows what it knew', async ({ page }) => {
  await signIn(page)
  await expect(page.getByText('Swap Saturday and Sunday')).toBeVisible()
  await page.route('**/api/**', (route) => route.abort())
  await page.reload()
  await expect(page.getByRole('button', { name: /^Ada/ })).toBeVisible()
  await expect(titles(page)).toHaveCount(4)
  await titles(page).first().tap()
  await button(page, 'Chat details').tap()
  // Whether it has any is not known.
  await expect(page.getByRole('complementary')).toContainText('Files—')
  await expect(page.getByText('No workspace files')).toHaveCount(0)
})

test('what could not be sent waits in the composer, though the user has gone elsewhere', async ({
  page,
}) => {
  await signIn(page)
  let breakLine = () => {}
  const broken = new Promise<void>((resolve) => {
    breakLine = resolve
  })
  await page.route('**/api/chat/sessions', async (route) => {
    if (route.request().method() !== 'POST') return route.fallback()
    await broken
    await route.abort()
  })
  const told = page.waitForEvent('dialog')
  await button(page, 'New chat').first().tap()
  await write(page, 'On a failing line')
  await button(page, 'Chats').tap()
  await page.getByRole('tab', { name: 'Computer' }).tap()
  await expect(page.getByText('Choose a computer')).toBeVisible()
  breakLine()
  await (await told).accept()
  await page.getByRole('tab', { name: 'This device' }).tap()
  await button(page, 'New chat').first().tap()
  await expect(page.locator('.m-composer-idle')).toHaveText('On a failing line')
})
