import type { Page } from '@playwright/test'
import { button, expect, playMicrophone, signIn, test, withholdLastWords, write } from './orbel-app'

/** From the moment that a message is shown, as a fixed choice of many that were tried. */
const MOMENTS_MS = [0, 15, 60, 250]

const chat = (page: Page) => page.locator('.m-session-row', { hasText: 'Message 0' })
const message = (page: Page, text: string) => page.locator('[data-message-id]', { hasText: text })

/** Each message gets one like this. */
const answers = (page: Page) => page.getByText('cannot make sense of your words')

// So high that the list draws every message.
test.use({ modelPace: 1, viewport: { width: 400, height: 4000 } })

test('what was shown is there again whenever the page ends, and is answered', async ({
  page,
  context,
}) => {
  await signIn(page, 'local')
  await button(page, 'New chat').first().tap()
  await write(page, 'Message 0')
  await expect(page.getByText('scripted model')).toBeVisible()

  let current = page
  const startAgain = async () => {
    await current.close()
    current = await context.newPage()
    await current.goto('/')
  }
  for (const [index, moment] of MOMENTS_MS.entries()) {
    const text = `Message ${index + 1}`
    await expect(button(current, 'Stop generation')).toBeHidden()
    await write(current, text)
    await expect(message(current, text)).toBeVisible()
    await current.waitForTimeout(moment)
    // A page that is loaded anew still hears its requests fail.
    await (index % 2 ? current.reload() : startAgain())
    await chat(current).tap()
    for (let sent = 0; sent <= index + 1; sent++) {
      await expect(message(current, `Message ${sent}`)).toHaveCount(1)
    }
    await expect(answers(current)).toHaveCount(index + 2)
  }

  // So is what was written during a reply, of which half is left.
  await expect(button(current, 'Stop generation')).toBeHidden()
  await write(current, '/play long 30')
  await expect(current.getByText('**4.** The path')).toBeVisible()
  await write(current, 'And then?')
  await expect(message(current, 'And then?')).toBeVisible()
  await startAgain()
  await chat(current).tap()
  await expect(current.getByText('1. The path')).toBeVisible()
  await expect(answers(current)).toHaveCount(MOMENTS_MS.length + 2)

  await button(current, 'Chats').tap()
  await chat(current).click({ button: 'right' })
  await button(current, 'Archive').tap()
  await expect(chat(current)).toBeHidden()
  await startAgain()
  await expect(button(current, 'Archived')).toBeVisible()
  await expect(chat(current)).toBeHidden()
})

test('what was sent is back in the composer when its chat was still being made', async ({
  page,
  context,
  server,
}) => {
  await signIn(page)
  await button(page, 'New chat').first().tap()
  server.faults.add({ path: '/api/chat/sessions', method: 'POST', delayMs: 20_000 })
  await write(page, 'On its way')
  await expect(message(page, 'On its way')).toBeVisible()
  await page.close()

  const next = await context.newPage()
  await next.goto('/')
  await button(next, 'New chat').first().tap()
  await expect(next.locator('.m-composer-idle')).toHaveText('On its way')
})

test('what was just spoken is kept, before what was typed since', async ({ page }) => {
  await page.addInitScript(playMicrophone)
  await withholdLastWords(page)
  await signIn(page)
  await button(page, 'New chat').first().tap()
  await page.locator('.m-composer-idle').tap()
  await page.getByRole('textbox').hover()
  await page.mouse.down()
  await expect(page.getByText('What should I')).toBeVisible()
  await page.mouse.up()
  await page.getByRole('textbox').pressSequentially('and drink')
  await page.reload()
  await button(page, 'New chat').first().tap()
  await expect(page.locator('.m-composer-idle')).toHaveText(/^What should I.*and drink$/)
})
