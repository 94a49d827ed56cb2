import { expect, signIn, test } from './orbel-app'

const DRAWING = `<svg xmlns="http://www.w3.org/2000/svg" width="2000" height="1500">
  <rect width="2000" height="1500" fill="teal"/></svg>`

test('a photo is sent, answered, still there after a reload, and shown large', async ({ page }) => {
  await signIn(page)
  await page.getByRole('button', { name: 'New chat' }).first().click()
  await page.getByRole('button', { name: 'Message or hold to speak' }).click()
  await page.getByRole('button', { name: 'Photos' }).click()
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('dialog').getByRole('button', { name: 'Photos' }).click()
  await (await chooser).setFiles({
    name: 'sea.svg',
    mimeType: 'image/svg+xml',
    buffer: Buffer.from(DRAWING),
  })
  await expect(page.getByRole('button', { name: 'Remove image' })).toBeVisible()
  await page.getByRole('textbox').fill('Where is this?')
  await page.keyboard.press('Control+Enter')

  const answer = page.getByRole('article').filter({ hasText: 'Your picture arrived' })
  await expect(answer).toBeVisible()
  await page.reload()
  await page.locator('.m-session-row', { hasText: 'Your picture arrived' }).click()
  await page.getByRole('button', { name: 'sea.jpg' }).click()
  const large = page.getByRole('dialog', { name: 'sea.jpg' })
  await expect(large.getByRole('img')).toBeVisible()
  const width = await large
    .getByRole('img')
    .evaluate((image: HTMLImageElement) => image.naturalWidth)
  expect(width).toBe(1568)
  await page.keyboard.press('Escape')
  await expect(large).toBeHidden()
  await expect(answer).toBeVisible()
})
