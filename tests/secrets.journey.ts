import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { startTestServer } from '../server/test-server'
import { button, expect, openModule, signIn, tapUnhurried, test, write } from './orbel-app'

/** What the user types somewhere, each only once, so that it is found wherever it has gone. */
const TYPED = {
  password: 'the-account-opens-with-this',
  slip: 'the-password-of-another-site',
  secret: 'the-key-to-the-weather-service',
  feishu: 'the-secret-of-the-feishu-app',
  paperclip: 'the-key-of-the-paperclip-agent',
}

const choice = (page: Page, name: string) => page.getByRole('radio', { name, exact: true })

/** Which of the texts the browser keeps for the app where anybody who copies its files can read them. */
function textsInBrowser(page: Page, texts: string[]): Promise<string[]> {
  return page.evaluate(async (wanted) => {
    const found = new Set<string>()
    async function look(value: unknown): Promise<void> {
      if (typeof value === 'string') {
        for (const text of wanted) if (value.includes(text)) found.add(text)
      } else if (value instanceof Blob) await look(await value.text())
      else if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) {
        await look(new TextDecoder('latin1').decode(value))
      } else if (typeof value === 'object' && value !== null) {
        for (const part of [Object.keys(value).join(), ...Object.values(value)]) await look(part)
      }
    }
    const done = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result)
        request.onerror = () => reject(request.error)
      })
    await look([{ ...localStorage }, { ...sessionStorage }, document.cookie])
    for (const { name = '' } of await indexedDB.databases()) {
      const database = await done(indexedDB.open(name))
      for (const store of database.objectStoreNames) {
        await look(await done(database.transaction(store).objectStore(store).getAll()))
      }
      database.close()
    }
    return [...found]
  }, texts)
}

function textsInFolder(folder: string, texts: string[]): string[] {
  const files = readdirSync(folder, { recursive: true, withFileTypes: true })
  return files
    .filter((file) => file.isFile())
    .flatMap((file) => {
      const content = readFileSync(join(file.parentPath, file.name))
      return texts.filter((text) => content.includes(text)).map((text) => `${file.name}: ${text}`)
    })
}

test('after a day of use no secret lies in a log, in an address or in plain storage', async ({
  browser,
}, testInfo) => {
  const told: string[] = []
  const { log, info, warn, error } = console
  const listen = (...words: unknown[]) => void told.push(words.map(String).join(' '))
  Object.assign(console, { log: listen, info: listen, warn: listen, error: listen })
  const stateFolder = testInfo.outputPath('state')
  const server = await startTestServer({
    pages: 'built',
    stateFolder,
    demoPassword: TYPED.password,
  })
  const page = await browser.newPage({ baseURL: server.url })
  await page.addInitScript(tapUnhurried)
  page.on('dialog', (question) => question.accept())
  page.on('console', (message) => told.push(message.text()))
  page.on('request', (request) => told.push(request.url()))
  page.on('websocket', (socket) => told.push(socket.url()))

  await page.goto('/')
  await page.getByRole('radio', { name: 'Password' }).check()
  await page.getByRole('checkbox').check()
  await page.getByPlaceholder('Username').fill('demo')
  await page.getByPlaceholder('Password').fill(TYPED.slip)
  await page.keyboard.press('Enter')
  await expect(page.getByRole('alert')).toHaveText('Wrong username or password')
  const answer = page.waitForResponse('**/api/client/login')
  await signIn(page, 'demo', TYPED.password)
  const { accessToken, liteLlmKey } = await (await answer).json()

  await openModule(page, 'Settings')
  await page.getByRole('main').getByRole('button', { name: 'Cloud secrets', exact: true }).tap()
  await button(page, 'Add secret').tap()
  await page.getByLabel('Name').fill('rain_key')
  await page.getByLabel('Secret value').fill(TYPED.secret)
  await button(page, 'Save').tap()
  await expect(page.getByText('Saved RAIN_KEY.')).toBeVisible()

  await openModule(page, 'Chat')
  await page.getByRole('button', { name: 'Ada' }).first().tap()
  await write(page, '/play tools')
  await expect(page.getByRole('main')).toContainText('All done.')
  await button(page, 'Chat details').tap()
  await button(page, 'Orbel details').tap()
  await page.getByRole('tab', { name: 'Connectors', exact: true }).tap()
  await choice(page, 'Feishu').check()
  await page.getByLabel('App ID').fill('cli_a1b2')
  await page.getByLabel('App Secret').fill(TYPED.feishu)
  await button(page, 'Connect').tap()
  await expect(button(page, 'Disconnect')).toBeVisible()
  await choice(page, 'Paperclip').check()
  await page.getByLabel('Paperclip address').fill('https://paperclip.example.com')
  await button(page, "Use an existing agent's key").tap()
  await page.getByLabel('Paperclip agent API key').fill(TYPED.paperclip)
  await button(page, 'Connect').tap()
  await expect(button(page, "I've set it up")).toBeVisible()
  const [, webhookToken = ''] = /Bearer ([^"]+)/.exec(await page.locator('pre').innerText()) ?? []

  await page.goto('/')
  await page.getByRole('tab', { name: 'Computer' }).tap()
  await page.getByRole('button', { name: 'Office PC' }).tap()
  await page.getByRole('textbox', { name: '访问密码' }).fill(TYPED.password)
  await page.keyboard.press('Enter')
  await expect(page.getByRole('button', { name: 'Invoices of the quarter' })).toBeVisible()

  const secrets = [...Object.values(TYPED), accessToken, liteLlmKey, webhookToken]
  expect(secrets.every((secret) => secret.length > 20)).toBe(true)
  // What isn't secret is found, so the search looks in the right places.
  expect(await textsInBrowser(page, ['/play tools', ...secrets])).toEqual(['/play tools'])
  await page.close()
  await server.stop()
  Object.assign(console, { log, info, warn, error })
  expect(textsInFolder(stateFolder, ['/play tools'])).not.toEqual([])
  expect(textsInFolder(stateFolder, secrets)).toEqual([])
  expect(told.filter((line) => secrets.some((secret) => line.includes(secret)))).toEqual([])
})
