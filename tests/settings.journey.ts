import type { Page } from '@playwright/test'
import { button, expect, openModule, signIn, test } from './orbel-app'

const choice = (page: Page, name: string) => page.getByRole('radio', { name, exact: true })
const setting = (page: Page, name: string) => page.getByRole('switch', { name, exact: true })
const back = (page: Page) => button(page, 'Back').tap()

/** One of the ways that lead on from the settings' first screen. */
const openScreen = (page: Page, name: string) =>
  page.getByRole('main').getByRole('button', { name, exact: true }).tap()

test('every setting is found as it was left', async ({ page }) => {
  await signIn(page)
  await openModule(page, 'Settings')
  await choice(page, 'Dark').check()
  await choice(page, 'Sky blue').check()

  await openScreen(page, 'Chat')
  await setting(page, 'Reply links').tap()
  await setting(page, 'Auto-generate conversation titles using AI').tap()
  await page.getByLabel('Tool calls per turn').fill('7')
  await back(page)
  await openScreen(page, 'Notes')
  await setting(page, 'Sync').tap()
  await setting(page, 'Allow Cellular Data').tap()
  await back(page)

  await page.reload()
  await openModule(page, 'Settings')
  await expect(choice(page, 'Dark')).toBeChecked()
  await expect(choice(page, 'Sky blue')).toBeChecked()
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'dark')
  await openScreen(page, 'Chat')
  await expect(setting(page, 'Reply links')).toBeChecked()
  await expect(setting(page, 'Auto-generate conversation titles using AI')).not.toBeChecked()
  await expect(page.getByLabel('Tool calls per turn')).toHaveValue('7')
  await back(page)
  await openScreen(page, 'Notes')
  await expect(setting(page, 'Sync')).toBeChecked()
  await expect(setting(page, 'Allow Cellular Data')).toBeChecked()
  await expect(setting(page, 'Private Sync')).not.toBeChecked()
  await back(page)

  await choice(page, '中文').check()
  await expect(page.getByRole('heading', { name: '设置' })).toBeVisible()
  await expect(page.getByText('新用户见面礼'), 'The server names it').toBeVisible()
  await page.reload()
  await expect(page.getByRole('heading', { name: '聊天' })).toBeVisible()
})

test('a secret is kept without being shown, and a leak can be put aside', async ({ page }) => {
  await signIn(page)
  await openModule(page, 'Settings')
  await openScreen(page, 'Cloud secrets')
  await button(page, 'Add secret').tap()
  await expect(page.getByLabel('Name')).toBeFocused()
  await page.keyboard.type('map_key')
  await page.getByLabel('Secret value').fill('sesame-1234')
  await button(page, 'Save').tap()
  await expect(page.getByText('Saved MAP_KEY.')).toBeVisible()
  await expect(page.getByText('MAP_KEY', { exact: true })).toBeVisible()
  await expect(page.getByText('sesame')).toHaveCount(0)

  // The secret's field had the keyboard: the bar at the foot comes back now, and moves that button.
  await expect(page.getByRole('navigation')).toBeVisible()
  await button(page, 'Ignore').tap()
  await expect(button(page, 'Reopen')).toBeVisible()
})

test('a reward raises the credits as soon as it is claimed', async ({ page }) => {
  await signIn(page)
  await openModule(page, 'Settings')
  await expect(page.getByText('Credits: 600')).toBeVisible()
  await page.getByRole('region', { name: 'Credit reward' }).getByText('View').tap()
  await button(page, 'Claim').tap()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(page.getByText('Credits: 650')).toBeVisible()
  await expect(page.getByRole('region', { name: 'Credit reward' })).toHaveCount(0)
})

test('dismissed rewards count no longer, and stay in their list', async ({ page }) => {
  await signIn(page)
  await openModule(page, 'Settings')
  const rewards = page.getByRole('button', { name: /^Rewards/ })
  const list = page.getByRole('dialog', { name: 'Rewards' })
  await rewards.tap()
  for (const name of [/feedback/, /Spring/, /started/]) {
    await list.getByRole('button', { name }).tap()
    await button(page, "Don't remind me again").tap()
  }
  await expect(list.getByText('reminders off')).toHaveCount(3)
  await button(page, 'Close').tap()
  await expect(rewards).toHaveCount(0)
})

test('an account can be given up, and kept after all', async ({ page }) => {
  page.on('dialog', (dialog) => dialog.accept())
  await signIn(page)
  await openModule(page, 'Settings')
  await button(page, 'Delete Account').tap()
  await button(page, 'Apply to Delete').tap()
  await button(page, 'Agree and confirm cancellation').tap()
  await expect(page.getByRole('heading', { name: 'Deletion pending' })).toBeVisible()

  // It must not look withdrawn while the server can't be asked.
  const request = '**/api/account/deletion-request'
  await page.route(request, (route) => route.abort())
  await page.reload()
  await openModule(page, 'Settings')
  await button(page, 'Delete Account').tap()
  await expect(button(page, 'Retry')).toBeVisible()
  await page.unroute(request)
  await button(page, 'Retry').tap()
  await button(page, 'Cancel deletion request').tap()
  await button(page, 'Delete Account').tap()
  await expect(button(page, 'Apply to Delete')).toBeVisible()
})
