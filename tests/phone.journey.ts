import { startTestEndpoint, streamed } from '../server/model/test-endpoint'
import { startTestServer } from '../server/test-server'
import { button, expect, openModule, signIn, test, write } from './orbel-app'
import { playPhone } from './played-phone'

test('on a phone, what was written and delivered is kept in its files', async ({ page }) => {
  const phone = await playPhone(page)
  await page.goto('/')
  await button(page, 'Agree').tap()
  await signIn(page)
  await button(page, 'New chat').first().tap()
  await write(page, '/play artifact')
  const file = page.getByRole('button', { name: /^report\.md Workspace/ })
  const text = page.getByRole('dialog').getByRole('heading', { name: 'Trip report' })
  await file.tap()
  await expect(text).toBeVisible()
  expect(phone.calls).toContain('FileTransfer.downloadFile')
  await page.keyboard.press('Escape')
  await expect(text).toBeHidden()

  await page.reload()
  await page.locator('.m-session-row', { hasText: '/play artifact' }).tap()
  await file.tap()
  await expect(text).toBeVisible()
})

interface Author {
  model: Awaited<ReturnType<typeof startTestEndpoint>>
}

const testWithAuthor = test.extend<Author>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the needed fixtures from here
  model: async ({}, use) => {
    const model = await startTestEndpoint()
    await use(model)
    model.stop()
  },
  server: async ({ model }, use) => {
    const settings = { url: model.url, key: 'secret', name: 'author' }
    const server = await startTestServer({ pages: 'built', model: settings })
    await use(server)
    await server.stop()
  },
})

testWithAuthor('a phone shows what an agent has made', async ({ page, model }) => {
  await playPhone(page)
  await page.goto('/')
  await button(page, 'Agree').tap()
  await signIn(page, 'local')
  await button(page, 'New chat').first().tap()
  const files = {
    'trip.js': "document.querySelector('h1').append(' to the sea')",
    'trip.html': '<!doctype html><h1>Our trip</h1><script src="trip.js"></script>',
  }
  const calls = Object.entries(files).map(([path, content], index) => ({
    index,
    id: path,
    function: { name: 'file_write', arguments: JSON.stringify({ path, content, isVault: false }) },
  }))
  model.answers.push(streamed([{ tool_calls: calls }], { finish: 'tool_calls' }))
  model.answers.push(streamed([{ content: 'The trains are at <https://trains.example>.' }]))
  await write(page, 'Make a page')
  await expect(page.getByRole('link', { name: 'https://trains.example' })).toBeVisible()
  await page
    .getByRole('button', { name: /trip\.html/ })
    .last()
    .tap()
  const shown = page.getByRole('dialog').frameLocator('iframe').getByRole('heading')
  await expect(shown).toHaveText('Our trip to the sea')
})

test("a link leads to its mini program, and the phone's Back step by step out of the app", async ({
  page,
}) => {
  const phone = await playPhone(page)
  const goBack = () => phone.tell('App', 'backButton', { canGoBack: false })
  const title = page.getByRole('banner').getByRole('heading', { level: 1 })
  await page.goto('/')
  await button(page, 'Agree').tap()
  await signIn(page)
  await phone.tell('App', 'appUrlOpen', { url: 'orbel://miniprog/habits' })
  // The first start asks for consent, above the page of the program: both have its name.
  const program = page.getByRole('heading', { name: 'Habits' }).first()
  await expect(program).toBeVisible()
  await goBack()
  await expect(program).toBeHidden()

  await openModule(page, 'Settings')
  await button(page, 'Delete Account').tap()
  await expect(title).toHaveText('Delete Account')
  await goBack()
  await expect(title).toHaveText('Settings')
  await goBack()
  await expect(title).toHaveText('Chat')
  await goBack()
  await expect(page.getByText('Press back again to exit')).toBeVisible()
  expect(phone.calls).not.toContain('App.exitApp')
  // A machine that stops for a moment lets the time for the second press pass, as users do.
  const pressAgain = async () => {
    await goBack()
    return phone.calls
  }
  await expect.poll(pressAgain).toContain('App.exitApp')
})

test('an iPhone leaves the page as it is when small letters are written in', async ({ page }) => {
  await page.addInitScript(() => {
    CSS.supports = (property: string) => property === '-webkit-touch-callout'
  })
  await page.goto('/')
  const viewport = page.locator('meta[name=viewport]')
  await expect(viewport).toHaveAttribute('content', /, maximum-scale=1$/)
})
