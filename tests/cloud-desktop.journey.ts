import type { Page } from '@playwright/test'
import { button, expect, signIn, test, write } from './orbel-app'

/** The newest drawing of the screen, as the server sent it. */
function followPicture(page: Page): () => string {
  let picture = ''
  page.on('websocket', (socket) =>
    socket.on('framereceived', ({ payload }) => {
      if (String(payload).includes('Cloud computer')) picture = String(payload)
    }),
  )
  return () => picture
}

/** Where a pixel of the remote screen stands on the page. */
async function placeOf(page: Page, x: number, y: number) {
  const overlay = await page.locator('.m-live-overlay').boundingBox()
  if (!overlay) throw new Error('No picture')
  const scale = Math.min(overlay.width / 1280, overlay.height / 800)
  return {
    x: overlay.x + (overlay.width - 1280 * scale) / 2 + x * scale,
    y: overlay.y + (overlay.height - 800 * scale) / 2 + y * scale,
  }
}

const BOOK_BUTTON = [840, 505] as const

test('an orbel hands its computer over: the user clicks, types Chinese and hands it back', async ({
  page,
}) => {
  const picture = followPicture(page)
  await signIn(page)
  await page.getByRole('button', { name: /^Ada/ }).tap()
  await write(page, '/play desktop')
  await expect(page.getByRole('timer')).toHaveText(/^9:\d\d left$/)
  await button(page, 'Open cloud desktop').tap()
  await expect(page.locator('.m-live-overlay.is-interactive')).toBeVisible()
  await expect(page.locator('.m-live-notice')).toBeHidden()

  const { x, y } = await placeOf(page, ...BOOK_BUTTON)
  await page.touchscreen.tap(x, y)
  await expect.poll(picture).toContain('Booked: 1')

  await button(page, 'Keyboard').tap()
  const keyboard = await page.context().newCDPSession(page)
  await keyboard.send('Input.imeSetComposition', {
    text: 'du chuan',
    selectionStart: 8,
    selectionEnd: 8,
  })
  await keyboard.send('Input.insertText', { text: '渡船' })
  await page.keyboard.press('Shift+A')
  await expect.poll(picture).toContain('渡船A▏')
  expect(picture()).not.toContain('du chuan')

  // What a phone's keyboard still makes a word of belongs to the field before the tap.
  await keyboard.send('Input.imeSetComposition', {
    text: 'Mei',
    selectionStart: 3,
    selectionEnd: 3,
  })
  await page.touchscreen.tap(x, y)
  await expect.poll(picture).toMatch(/渡船AMei▏.*Last input: up left/s)
  await expect(page.locator('.m-live-overlay.is-typing')).toBeVisible()

  await button(page, 'You are in control Hand back').tap()
  await expect(page.getByRole('button', { name: 'Tap to take over' })).toBeAttached()
  await page.keyboard.press('b')
  // The first tap tells what the second does.
  await page.touchscreen.tap(x, y)
  await page.touchscreen.tap(x, y)
  await expect(button(page, 'You are in control Hand back')).toBeVisible()
  expect(picture()).toContain('Booked: 2')
  expect(picture()).toContain('渡船AMei▏')

  await page.goBack()
  await expect(page.getByRole('dialog', { name: 'Cloud desktop' })).toBeHidden()
  await page.getByPlaceholder('Anything your Orbel').fill('Signed in as Mei')
  await button(page, "I'm done").tap()
  await expect(
    page.getByRole('paragraph').getByText(/^Thank you\..*Signed in as Mei/),
  ).toBeVisible()
})

test('the details of a chat show the screen of its orbel, and open it large', async ({ page }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.addInitScript(() => {
    const look = ({ target }: Event) => {
      const isOff = (target as HTMLVideoElement).disablePictureInPicture
      document.documentElement.dataset.buttonOnFilm = isOff ? 'no' : 'yes'
    }
    document.addEventListener('loadedmetadata', look, true)
  })
  const picture = followPicture(page)
  await signIn(page)
  await page.getByRole('button', { name: /^Ada/ }).tap()
  await button(page, 'Chat details').click()
  await button(page, 'Show the screen').click()
  await expect(page.locator('.m-chat-panel video')).toBeVisible()
  // Firefox looks at it then, and never again.
  await expect(page.locator('html')).toHaveAttribute('data-button-on-film', 'no')
  await page.locator('.m-chat-panel').getByRole('button', { name: 'Open full view' }).click()

  // With a mouse one click takes over, and the next one is the remote screen's.
  await expect(page.locator('.m-live-overlay.is-clickable')).toBeVisible()
  const { x, y } = await placeOf(page, ...BOOK_BUTTON)
  await page.mouse.click(x, y)
  await expect(page.locator('.m-live-overlay.is-typing')).toBeVisible()
  await page.mouse.click(x, y)
  await expect.poll(picture).toContain('Booked: 1')
  await page.keyboard.type('ok')
  await expect.poll(picture).toContain('ok▏')
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  await expect(page.locator('.m-chat-panel video')).toBeVisible()

  await write(page, '/play desktop')
  await expect(button(page, 'Open cloud desktop')).toBeVisible()
  const screens = { liveViewConfigured: true, running: true, runtimeAvailable: true, screens: [] }
  await page.route('**/api/client/desktop/screens', (route) => route.fulfill({ json: screens }))
  await button(page, 'Stop this reply').click()
  await expect(page.locator('.m-chat-panel')).toContainText("isn't using a screen")
})

test('the browser of the cloud computer goes online through a computer of the user', async ({
  page,
}) => {
  await signIn(page)
  await page.getByRole('navigation').getByRole('button', { name: 'Settings' }).tap()
  await page.getByRole('button', { name: 'Cloud desktop' }).tap()
  const route = page.getByRole('switch')
  page.once('dialog', (question) => question.dismiss())
  await route.tap()
  await expect(route).not.toBeChecked()
  page.once('dialog', (question) => question.accept())
  await route.tap()
  await expect(route).toBeChecked()
  await expect(page.getByText(/^Going online through /)).toBeVisible()
  await page.getByRole('combobox').selectOption('Wait for the computer')
  await route.tap()
  await expect(page.getByRole('combobox')).toBeHidden()
})
