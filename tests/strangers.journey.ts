import type { Page } from '@playwright/test'
import { openRow, openSyncedNotes, startOtherDevice } from './notes-app'
import { button, expect, goHome, openModule, signIn, test } from './orbel-app'

const TRAP = 'https://trap.example'
const HOSTILE = ` <img src="${TRAP}/html"> ![](${TRAP}/markdown) ![[${TRAP}/note.png]]`

/** What people, agents and programs choose themselves. */
const TEXTS =
  /^(title|name|deviceName|description|summary|content|text|about|reason|goal|prompt|label|soul\w*)$/

/** The answer with something hostile behind every text in it. */
function spoil(value: unknown, field = ''): unknown {
  if (Array.isArray(value)) return value.map((item) => spoil(item, field))
  if (typeof value === 'object' && value) {
    return Object.fromEntries(
      Object.entries(value).map(([name, item]) => [name, spoil(item, name)]),
    )
  }
  return typeof value === 'string' && TEXTS.test(field) ? value + HOSTILE : value
}

async function spoilAllAnswers(page: Page): Promise<void> {
  await page.route(/\/api\//, async (route) => {
    try {
      const response = await route.fetch()
      const isJson = response.headers()['content-type']?.includes('json')
      await route.fulfill(isJson ? { response, json: spoil(await response.json()) } : { response })
    } catch {
      // The app no longer waits for it.
    }
  })
  await page.routeWebSocket(/harness/, (phone) => {
    const server = phone.connectToServer()
    server.onMessage((frame) => phone.send(JSON.stringify(spoil(JSON.parse(String(frame))))))
  })
}

test('names, titles and texts of others are words on every screen, and fetch nothing', async ({
  page,
}) => {
  const fetched: string[] = []
  await page.route(`${TRAP}/**`, (route) => {
    fetched.push(route.request().url())
    return route.abort()
  })
  await signIn(page)
  await spoilAllAnswers(page)
  await page.reload()
  const main = page.getByRole('main')
  const isShown = () => expect(main.getByText(TRAP).filter({ visible: true }).first()).toBeVisible()

  await page.getByText('Three days in Lisbon').first().tap()
  await isShown()
  await button(page, 'Chat details').tap()
  await expect(page.getByRole('complementary')).toContainText(TRAP)
  await goHome(page)

  await page.getByRole('button', { name: /^Ada/ }).first().tap()
  await button(page, 'Chat details').tap()
  await button(page, 'Orbel details').tap()
  const details = page.getByRole('dialog')
  await expect(details).toContainText(TRAP)
  for (const tab of await details.getByRole('tab').all()) {
    await tab.tap()
    await expect(tab).toHaveAttribute('aria-selected', 'true')
  }
  await goHome(page)

  await page.getByRole('tab', { name: 'Computer' }).tap()
  await isShown()
  await page.getByRole('button', { name: /^Studio Mac/ }).tap()
  await page.getByRole('button', { name: /^Ideas for Saturday/ }).tap()
  await isShown()
  await goHome(page)

  await openModule(page, 'Mini programs')
  await isShown()
  await page.getByRole('button', { name: /^Places/ }).tap()
  await expect(page.getByRole('alertdialog')).toContainText(TRAP)
  await page.getByRole('tab', { name: 'Settings' }).tap()
  await isShown()

  await openModule(page, 'Settings')
  for (const name of ['Reminders', 'Cloud secrets', 'About me']) {
    await main.getByRole('button', { name, exact: true }).tap()
    await isShown()
    await button(page, 'Back').tap()
  }
  await expect(page).toHaveTitle('Orbel')
  expect(fetched).toEqual([])
})

const NOTE = `![](${TRAP}/picture) ![[${TRAP}/embed.png]]

<img src="${TRAP}/html"><script src="${TRAP}/script"></script><iframe src="${TRAP}/frame"></iframe>
[script](javascript:fetch('${TRAP}/link')) $\\includegraphics{${TRAP}/formula}$

The end of it.
`

test('a note fetches its pictures and nothing else, and tells nobody where it is read', async ({
  page,
  server,
}) => {
  const fetched: string[] = []
  await page.route(`${TRAP}/**`, async (route) => {
    const { referer = 'nobody' } = await route.request().allHeaders()
    fetched.push(`${new URL(route.request().url()).pathname} for ${referer}`)
    await route.abort()
  })
  const tablet = await startOtherDevice(server)
  await tablet.vaultFS.writeFileText('Trap.md', NOTE)
  tablet.syncNow()
  await expect.poll(() => tablet.getStatus().stats.filesUploaded).toBe(1)
  tablet.stop()

  await openSyncedNotes(page)
  await openRow(page, 'Trap')
  await expect(page.getByText('The end of it.')).toBeVisible()
  await expect.poll(() => fetched.sort()).toEqual(['/embed.png for nobody', '/picture for nobody'])
  await button(page, 'Edit').tap()
  await expect(page.locator('.cm-content')).toContainText('The end of it.')
  await expect(page).toHaveTitle('Orbel')
  expect([...new Set(fetched)]).toHaveLength(2)
})
