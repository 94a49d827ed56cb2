import type { Page } from '@playwright/test'
import { createImConnectorsFacade } from '@/api/connectors/im-connectors'
import { fetchAllCloudOrbels } from '@/api/orbels/cloud-orbels'
import { signInTo } from '../server/test-server'
import { button, expect, openModule, signIn, test, write } from './orbel-app'

const PHOTO = `<svg xmlns="http://www.w3.org/2000/svg" width="900" height="300">
  <rect width="900" height="300" fill="teal"/></svg>`

const choice = (page: Page, name: string) => page.getByRole('radio', { name, exact: true })
const setting = (page: Page, name: string) => page.getByRole('switch', { name, exact: true })
const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true })

async function openChat(page: Page, orbel: string): Promise<void> {
  await page.getByRole('button', { name: orbel }).first().tap()
  await expect(page.getByRole('banner').getByText(orbel)).toBeVisible()
}

async function openDetails(page: Page, orbel: string): Promise<void> {
  await openChat(page, orbel)
  await button(page, 'Chat details').tap()
  await button(page, 'Orbel details').tap()
  await expect(page.getByRole('dialog', { name: orbel })).toBeVisible()
}

test('an orbel is made, given a photo for a face, and shows both at once', async ({ page }) => {
  await signIn(page)
  await button(page, 'New cloud Orbel').tap()
  await button(page, 'Preview').tap()
  await expect(page.getByText('Give your Orbel a name.')).toBeVisible()
  await expect(page.getByLabel('Name')).toBeFocused()
  await page.keyboard.type('Theo')
  await choice(page, 'Rose').check()
  await choice(page, 'Crown').check()
  await button(page, 'Witty sparring partner').tap()
  await button(page, 'Preview').tap()
  await expect(page.getByText("Hi, I'm Theo.")).toBeVisible()
  await button(page, 'Summon').tap()
  await expect(page.getByRole('main').getByText("Hi, I'm Theo.")).toBeVisible()

  await button(page, 'Chat details').tap()
  await button(page, 'Orbel details').tap()
  const details = page.getByRole('dialog', { name: 'Theo' })
  await expect(details).toContainText('loyal friend with a sharp tongue')
  await button(page, 'Edit avatar').tap()
  await expect(choice(page, 'Crown')).toBeChecked()
  await choice(page, 'Picture').check()
  await button(page, 'Choose picture…').tap()
  const choose = async (content: string) => {
    const chooser = page.waitForEvent('filechooser')
    await button(page, 'Choose picture').tap()
    const file = { name: 'sea.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(content) }
    await (await chooser).setFiles(file)
  }
  await choose('Dear diary')
  await expect(page.getByRole('alert')).toContainText('Please use a JPEG')
  await choose(PHOTO)
  await expect(page.getByText('Drag to position it')).toBeVisible()
  await button(page, 'Submit').tap()
  const face = details.getByRole('button', { name: 'Edit avatar' }).locator('img')
  await expect.poll(() => face.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBe(128)

  await button(page, 'Close').tap()
  await page.keyboard.press('Escape')
  await button(page, 'Chats').tap()
  await expect(page.getByRole('button', { name: 'Theo' }).first().locator('img')).toBeVisible()
})

test('an orbel on a bad line: its form is left and found again, it comes once, its chat when it can', async ({
  page,
  server,
}) => {
  await signIn(page)
  const name = page.getByLabel('Name')
  await button(page, 'New cloud Orbel').tap()
  await name.fill('Theo')
  await page.goBack()
  await expect(name).toHaveCount(0)
  await button(page, 'New cloud Orbel').tap()
  await expect(name).toHaveValue('Theo')
  await button(page, 'Preview').tap()

  // It is made, but nobody hears of it.
  server.faults.add({ path: '/api/client/orbels', method: 'POST', dropAfterBytes: 0 })
  await button(page, 'Summon').tap()
  await expect(page.getByRole('alert')).toContainText('Network unavailable')
  let goOn = () => {}
  const line = new Promise<void>((resolve) => {
    goOn = resolve
  })
  await page.route('**/api/client/orbels?*', async (route) => {
    await line
    await route.continue()
  })
  await page.route('**/api/chat/sessions/*', (route) => route.abort())
  await button(page, 'Summon').tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).tap()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await button(page, 'New cloud Orbel').tap()
  await expect(button(page, 'Creating…')).toBeDisabled()
  goOn()

  await expect(button(page, 'Retry')).toBeVisible()
  await page.unroute('**/api/chat/sessions/*')
  // The app may have asked again before.
  await button(page, 'Retry')
    .tap({ timeout: 2000 })
    .catch(() => {})
  await expect(page.getByRole('main').getByText("Hi, I'm Theo.")).toBeVisible()
  await page.goBack()
  await expect(button(page, 'Theo')).toHaveCount(1)
})

test.describe('with an agent that takes its time', () => {
  test.use({ modelPace: 3 })

  test('an orbel naps until it is woken, and its work rests until it may go on', async ({
    page,
  }) => {
    page.on('dialog', (question) => question.accept())
    await signIn(page)
    await openChat(page, 'Ada')
    await button(page, 'Chat details').tap()
    const work = page.getByRole('listitem').filter({ hasText: 'Proofread the long letter' })
    await work.getByRole('button', { name: 'Start' }).tap()
    await work.getByRole('button', { name: 'Pause' }).tap()
    await expect(work).toContainText('Paused · by you')
    await work.getByRole('button', { name: 'Start' }).tap()
    await work.getByRole('button', { name: 'End' }).tap()
    await expect(work).toContainText('Ended')

    await button(page, 'Orbel details').tap()
    await tab(page, 'Dreaming').tap()
    await button(page, 'Start a nap').tap()
    await expect(page.getByText('Your Orbel is taking a nap.')).toBeVisible()
    await expect(page.getByText('Napping: memory is being tidied.')).toBeVisible()
    await button(page, 'Stop tidying').tap()
    await expect(page.getByText('Tidying stopped.')).toBeVisible()
    await expect(button(page, 'Start a nap')).toBeEnabled()
  })
})

test('what an orbel remembers can be read, corrected and taken back', async ({ page }) => {
  page.on('dialog', (question) => question.accept())
  await signIn(page)
  await openDetails(page, 'Ada')
  await tab(page, 'Memory').tap()
  await page.getByRole('button', { name: 'MEMORY.md' }).tap()
  await expect(page.getByText('Deletes "kindly", and thanks me for it.')).toBeVisible()

  await tab(page, 'Cards').tap()
  const card = page.getByRole('listitem').filter({ hasText: 'Porto' })
  await card.getByRole('button', { name: 'More' }).tap()
  await card.getByRole('button', { name: 'Edit' }).tap()
  await page.getByRole('textbox', { name: 'Edit' }).fill('Lives in Porto, by the sea')
  await button(page, 'Save').tap()
  await expect(card).toContainText('by the sea')
  await expect(card).toContainText('Edited by you')

  await tab(page, 'Overview').tap()
  await button(page, 'Open home chat').tap()
  await write(page, '/play remember')
  await expect(page.getByRole('article').filter({ hasText: 'Noted.' })).toBeVisible()
  await button(page, 'View').tap()
  await expect(page.getByText('Added by Orbel Goes hiking on Saturday mornings')).toBeVisible()
  await button(page, 'Undo').tap()
  await expect(page.getByText('Memory changes undone.')).toBeVisible()
})

test('a reminder rests, goes on and goes; a failure is told and changes nothing', async ({
  page,
  server,
}) => {
  await signIn(page)
  await openModule(page, 'Settings')
  await page.getByRole('main').getByRole('button', { name: 'Reminders', exact: true }).tap()
  const reminder = page.getByRole('listitem').filter({ hasText: 'A page before breakfast' })
  server.faults.add({
    path: '/api/client/orbels/',
    method: 'PATCH',
    status: 500,
    body: { error: 'Out of ink' },
  })
  await reminder.getByRole('button', { name: 'Pause' }).tap()
  await expect(page.getByRole('alert')).toContainText('Out of ink')
  await reminder.getByRole('button', { name: 'Pause' }).tap()
  await expect(reminder).toContainText('paused')
  await expect(page.getByRole('alert')).toHaveCount(0)
  await reminder.getByRole('button', { name: 'Delete' }).tap()
  await reminder.getByRole('button', { name: 'Confirm delete' }).tap()
  await expect(reminder).toHaveCount(0)
})

test('a switch shows its new value until the answer, and returns when refused', async ({
  page,
}) => {
  let refuse = () => {}
  const refusal = new Promise<void>((resolve) => {
    refuse = resolve
  })
  await signIn(page)
  await openDetails(page, 'Ada')
  await tab(page, 'Dreaming').tap()
  await page.route('**/api/client/orbels/*', async (route) => {
    if (route.request().method() !== 'PATCH') return route.fallback()
    await refusal
    await route.fulfill({ status: 500, json: { error: 'No dreams today' } })
  })
  const dreaming = setting(page, 'Nightly dreaming')
  await dreaming.tap()
  await expect(dreaming).not.toBeChecked()
  await tab(page, 'Overview').tap()
  await tab(page, 'Dreaming').tap()
  await expect(dreaming).not.toBeChecked()
  refuse()
  await expect(page.getByRole('alert')).toContainText('No dreams today')
  await expect(dreaming).toBeChecked()
})

/** Connects an orbel to Paperclip; gives the page of those who have to approve that. */
async function askPaperclip(page: Page): Promise<Page> {
  await openDetails(page, 'Ada')
  await tab(page, 'Connectors').tap()
  await choice(page, 'Paperclip').check()
  await page.getByLabel('Paperclip address').fill('https://paperclip.example.com')
  const opened = page.waitForEvent('popup')
  await button(page, 'Connect').tap()
  return opened
}

test('Paperclip lets an orbel in and wakes it within the limits, until it leaves', async ({
  page,
}) => {
  page.on('dialog', (question) => question.accept())
  await signIn(page)
  const others = await askPaperclip(page)
  await button(others, 'Approve').click()
  await page.bringToFront()
  await button(page, 'Create agent').tap()
  await page.getByLabel('Wake-ups per day').fill('1')
  await button(page, 'Save limits').tap()
  await expect(page.getByText('At most 1 wake-up per local day')).toBeVisible()
  await others.reload()
  for (const issue of ['Bake bread', 'Bake cake']) {
    await others.getByLabel('Title of an issue').fill(issue)
    await button(others, 'Assign the issue').click()
  }
  await page.bringToFront()
  await choice(page, 'WeChat').check()
  await choice(page, 'Paperclip').check()
  await expect(page.getByText('Today: 1/1 wake-ups')).toBeVisible()
  await expect(page.getByText('wake_rejected')).toBeVisible()
  await button(page, 'Remove connector').tap()
  await expect(page.getByLabel('Paperclip address')).toBeVisible()
})

test('WeChat and Feishu are bound by those who own them, and let go', async ({ page, server }) => {
  page.on('dialog', (question) => question.accept())
  await signIn(page)
  const others = await askPaperclip(page)
  await page.bringToFront()
  await choice(page, 'WeChat').check()
  await button(page, 'Connect WeChat').tap()
  await expect(page.getByAltText('QR code to scan with WeChat')).toBeVisible()
  await others.reload()
  await button(others, 'Scan').click()
  await expect(page.getByText('Scanned. Confirm on your phone.')).toBeVisible()
  await button(others, 'Confirm').click()
  await page.bringToFront()
  await expect(page.getByText('Connected', { exact: true })).toBeVisible()
  await choice(page, 'Read and write').check()

  await choice(page, 'Feishu').check()
  await page.getByLabel('App ID').fill('cli_a1b2')
  await page.getByLabel('App Secret').fill('sesame')
  await button(page, 'Connect').tap()
  const digits = await page.locator('code').innerText()
  await others.reload()
  await others.getByLabel('Message in Feishu').fill(digits)
  await button(others, 'Send to the bot').click()
  await page.bringToFront()
  // The app looks for it every few seconds.
  await expect(button(page, 'Change owner')).toBeVisible({ timeout: 20_000 })
  await choice(page, 'WeChat').check()
  await expect(choice(page, 'Read and write')).toBeChecked()

  // Another device of the user changes the one connection and ends the other.
  const device = await signInTo(server, { deviceId: 'tablet' })
  const messengers = createImConnectorsFacade(() => device)
  const ada = (await fetchAllCloudOrbels(device)).find(({ name }) => name === 'Ada')!
  await messengers.setCapabilities(ada.id, 'feishu', { vault: 'read' })
  await messengers.disconnect(ada.id, 'wechat')
  // No check that it is chosen: the refusal may take it back at once.
  await choice(page, 'Off').tap()
  await expect(button(page, 'Connect WeChat')).toBeVisible()
  await choice(page, 'Feishu').check()
  await expect(choice(page, 'Read only')).toBeChecked()
  await button(page, 'Disconnect').tap()
  await expect(page.getByLabel('App Secret')).toBeVisible()
  expect((await messengers.get(ada.id)).feishu.connector).toBeNull()
})
