import type { Page } from '@playwright/test'
import { button, editQuestion, expect, playMicrophone, signIn, test, write } from './orbel-app'

const stop = (page: Page) => button(page, 'Stop generation')
const reply = (page: Page) => page.getByRole('main').locator('[data-message-id]').last()

async function startChat(page: Page, username: string, text: string): Promise<void> {
  await signIn(page, username)
  await button(page, 'New chat').first().tap()
  await write(page, text)
}

for (const username of ['demo', 'local']) {
  const kind = username === 'demo' ? 'cloud' : 'local'

  test(`a ${kind} chat asks, uses tools and is the same after a reload`, async ({ page }) => {
    await startChat(page, username, '/play ask')
    await expect(page.getByText('Along the river')).toBeVisible()
    await button(page, 'Chat details').tap()
    await expect(page.getByRole('complementary')).toContainText('Needs you')
    await page.goBack()
    await page.getByText('Along the river').tap()
    await page.getByText('A swim in the lake').tap()
    await button(page, 'Continue').tap()
    await expect(reply(page)).toContainText('river')
    await expect(stop(page)).toBeHidden()

    await write(page, '/play tools')
    const expectAnswer = async () => {
      await expect(reply(page)).toContainText('All done.')
      await expect(reply(page)).toContainText('Used 3 tools')
      await expect(stop(page)).toBeHidden()
      await expect(page.locator('[data-message-id]')).toHaveCount(4)
    }
    await expectAnswer()
    await button(page, 'Chats').tap()
    const listed = page.locator('.m-session-row', { hasText: '/play ask' })
    await expect(listed).toContainText('All done.')
    await page.reload()
    await listed.tap()
    await expectAnswer()
  })
}

test.describe('while the agent writes', () => {
  test.use({ modelPace: 0.3 })

  test('a reply is stopped, goes on, and gives way to an edited message', async ({ page }) => {
    page.on('dialog', (question) => question.accept())
    await startChat(page, 'local', '/play long 400')
    await expect(reply(page)).toContainText('footbridge')
    await stop(page).tap()
    await expect(stop(page)).toBeHidden()
    const before = await reply(page).innerText()

    await button(page, 'Continue reply').tap()
    await expect
      .poll(async () => (await reply(page).innerText()).length)
      .toBeGreaterThan(before.length + 50)
    await stop(page).tap()

    await editQuestion(page)
    await page.getByRole('textbox').fill('/play think')
    await button(page, 'Send').tap()
    await expect(reply(page)).toContainText('shorter is better')
    await expect(page.getByText('footbridge')).toHaveCount(0)
  })

  test('a message written meanwhile is answered next', async ({ page }) => {
    await startChat(page, 'local', '/play long 2')
    await expect(reply(page)).toContainText('footbridge')
    await write(page, '/play math')
    await expect(page.locator('.katex').first()).toBeVisible()
    await expect(page.getByText('footbridge')).toHaveCount(2)
  })

  test('a message that the server refuses meanwhile stands in sight, and the user hears why', async ({
    page,
  }) => {
    const told = page.waitForEvent('dialog')
    await startChat(page, 'demo', '/play long 400')
    await expect(reply(page)).toContainText('footbridge')
    const error = 'Your credits are used up.'
    const refusal = { status: 402, json: { error } }
    await page.route('**/free-chat/insert*', (route) => route.fulfill(refusal))
    await write(page, 'And tea?')
    const alert = await told
    expect(alert.message()).toBe(error)
    await alert.accept()
    await expect(page.getByText('Failed to send')).toBeInViewport()
    await stop(page).tap()
    await expect(stop(page)).toBeHidden()
  })

  test('a message spoken meanwhile is answered too', async ({ page }) => {
    await page.addInitScript(playMicrophone)
    await startChat(page, 'demo', '/play long 400')
    await expect(reply(page)).toContainText('footbridge')
    await button(page, 'Voice input').tap()
    await page.getByText('Hold to talk').hover()
    await page.mouse.down()
    await expect(page.getByText('light.')).toBeVisible()
    await page.mouse.up()
    await stop(page).tap()
    await expect(reply(page)).toContainText('scripted model')
  })

  test('a reply arrives whole although its connection is cut', async ({ page, server }) => {
    const events = { path: '/api/chat/turns/', method: 'GET' }
    server.faults.add({ ...events, dropAfterBytes: 2000 })
    const streams: string[] = []
    page.on('request', (request) => {
      if (request.url().includes(events.path)) streams.push(request.url())
    })
    await startChat(page, 'demo', '/play long 3')
    await expect(reply(page).getByText('footbridge')).toHaveCount(3)
    await expect(stop(page)).toBeHidden()
    expect(streams.length).toBeGreaterThan(1)
  })
})

test('a message that could not leave the phone is sent again', async ({ page, context }) => {
  await startChat(page, 'demo', '/play think')
  await expect(reply(page)).toContainText('shorter is better')
  await context.setOffline(true)
  await write(page, '/play tools')
  await expect(page.getByText('Failed to send')).toBeVisible()
  await context.setOffline(false)
  await button(page, 'Resend').tap()
  await expect(reply(page)).toContainText('All done.')
  await expect(page.getByText('/play tools', { exact: true })).toHaveCount(1)
})

test('an edit that did not get through is still an edit', async ({ page, context }) => {
  const told: string[] = []
  page.on('dialog', (dialog) => {
    told.push(dialog.message())
    void dialog.accept()
  })
  await startChat(page, 'demo', '/play long 20')
  await expect(reply(page)).toContainText('footbridge')
  await expect(stop(page)).toBeHidden()
  await editQuestion(page)
  await page.getByRole('textbox').fill('/play tools')

  await context.setOffline(true)
  await button(page, 'Send').tap()
  await expect.poll(() => told).toEqual([expect.stringContaining('Network unavailable')])
  await context.setOffline(false)
  await page.route('**/turns', (route) => route.abort(), { times: 1 })
  await button(page, 'Send').tap()
  await expect.poll(() => told).toHaveLength(3)
  await expect(page.getByRole('textbox')).toHaveValue('/play tools')
  await expect(page.getByRole('textbox')).toBeInViewport()
  await button(page, 'Send').tap()
  await expect(reply(page)).toContainText('All done.')
  await expect(page.locator('[data-message-id]')).toHaveCount(2)
})
