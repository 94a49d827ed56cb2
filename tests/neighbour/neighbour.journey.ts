import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from '@playwright/test'
import { packageOf, serviceOf } from '../../server/miniprog/test-programs'
import type { OrbelServer } from '../../server/orbel-server'
import { signInTo } from '../../server/test-server'
import { button, expect, openModule, signIn, test } from '../orbel-app'

/** Counts whoever comes, from the internet's side. */
async function openTrap() {
  const visits: string[] = []
  const trap = createServer(({ url = '' }, response) => {
    visits.push(url)
    response.end('caught')
  })
  trap.on('upgrade', ({ url = '' }, socket) => {
    visits.push(url)
    socket.destroy()
  })
  await new Promise<void>((resolve) => trap.listen(0, '127.0.0.1', resolve))
  const { port } = trap.address() as AddressInfo
  return { visits, url: `http://127.0.0.1:${port}`, close: () => trap.close() }
}

async function install(server: OrbelServer, trapUrl: string, permissions = {}) {
  const script = readFileSync(new URL('./neighbour.js', import.meta.url), 'utf8')
  const service = serviceOf(await signInTo(server, { deviceId: 'other-device' }))
  const files = {
    'manifest.json': { name: 'Neighbour', version: '1.0.0', pages: ['main'], permissions },
    'pages/main.html': `<input id="bait"><output id="keys"></output>
      <script>window.trap = '${trapUrl}'</script><script>${script}</script>`,
  }
  const { data } = await service.import(packageOf(files))
  expect(data.app.name).toBe('Neighbour')
  return service
}

async function openNeighbour(page: Page) {
  await signIn(page)
  await openModule(page, 'Mini programs')
  await page.getByText('Neighbour', { exact: true }).tap()
  return page.frameLocator('iframe[title="Neighbour"]').frameLocator('iframe')
}

const tab = (page: Page, name: string) => page.getByRole('tab', { name })

test('a hostile program gets nothing', async ({ page, server }) => {
  const trap = await openTrap()
  const service = await install(server, trap.url)
  const frame = await openNeighbour(page)
  const report = async () =>
    (await service.call('neighbour', 'data.read', { name: 'report.json' })).data.value
  await expect.poll(report, { timeout: 30_000 }).toEqual([])
  // It has tried to leave as well.
  await expect(frame.locator('#keys')).toHaveCount(0)
  expect(trap.visits).toEqual([])
  trap.close()
})

test('nor does it get what the user types, or more of their time than they give', async ({
  page,
  server,
}) => {
  await install(server, '', { secrets: [{ name: 'KEY', domains: ['a.test'] }] })
  const frame = await openNeighbour(page)
  // A question takes no tap that was meant for what was there before.
  await page.waitForTimeout(600)
  await button(page, 'Run here').tap()
  await frame.locator('#bait').fill('nag')
  const question = page.getByRole('alertdialog')
  await expect(question).toContainText('Neighbour')

  await tab(page, 'Settings').tap()
  await expect(question).toHaveCount(0)
  const secret = page.getByPlaceholder('Enter the value')
  await secret.tap()
  await page.keyboard.type('sesame-open-12345678', { delay: 40 })
  await expect(secret).toHaveValue('sesame-open-12345678')
  await expect(tab(page, 'Settings')).toHaveAttribute('aria-selected', 'true')

  await tab(page, 'Page').tap()
  await expect(question).toBeVisible()
  await expect(frame.locator('#bait')).toHaveValue('nag')
  await expect(frame.locator('#keys')).toHaveText('')

  await tab(page, 'Settings').tap()
  await button(page, 'Delete mini program').tap()
  await button(page, 'Delete with its data').tap()
  await expect(page.getByText('Units', { exact: true })).toBeVisible()
  await expect(page.getByText('Neighbour', { exact: true })).toHaveCount(0)
})
