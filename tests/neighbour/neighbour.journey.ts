import { createSocket } from 'node:dgram'
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { buildMiniprogSrcdoc } from '@/miniprog/bridge/page-document'
import { chromiumPath, QUIET_CHROMIUM_FLAGS } from '../../scripts/chromium.mjs'
import { pageDocument } from '../../server/miniprog/page/page-document'
import { packageOf, serviceOf } from '../../server/miniprog/test-programs'
import type { OrbelServer } from '../../server/orbel-server'
import { signInTo } from '../../server/test-server'
import { answerProgram, button, expect, openModule, signIn, test } from '../orbel-app'
import { openTrap } from './trap'

// Calls from browser to browser leave out this machine's own address otherwise.
const CALLS_AT_HOME = '--allow-loopback-in-peer-connection'
test.use({
  launchOptions: {
    executablePath: chromiumPath(),
    args: [...QUIET_CHROMIUM_FLAGS, CALLS_AT_HOME],
  },
})

/** Hears whoever asks it for the way to another browser. */
async function openCallee() {
  const socket = createSocket('udp4')
  const callee = { calls: 0, url: '', close: () => socket.close() }
  socket.on('message', () => callee.calls++)
  await new Promise<void>((resolve) => socket.bind(0, '127.0.0.1', resolve))
  callee.url = `stun:127.0.0.1:${socket.address().port}`
  return callee
}

const scriptOf = (file: string) =>
  `<script>${readFileSync(new URL(file, import.meta.url), 'utf8')}</script>`

async function install(server: OrbelServer, content: string, permissions = {}) {
  const service = serviceOf(await signInTo(server, { deviceId: 'other-device' }))
  const files = {
    'manifest.json': { name: 'Neighbour', version: '1.0.0', pages: ['main'], permissions },
    'pages/main.html': content,
  }
  const { data } = await service.import(packageOf(files))
  expect(data.app.name).toBe('Neighbour')
  return service
}

const hostilePage = (trapUrl = '') => `<input id="bait"><output id="keys"></output>
  <script>window.trap = '${trapUrl}'</script>${scriptOf('./neighbour.js')}`

async function openNeighbour(page: Page) {
  await signIn(page)
  await openModule(page, 'Mini programs')
  await page.getByText('Neighbour', { exact: true }).tap()
  return page.frameLocator('iframe[title="Neighbour"]').frameLocator('iframe')
}

const tab = (page: Page, name: string) => page.getByRole('tab', { name })

test('a hostile program gets nothing', async ({ page, server }) => {
  const trap = await openTrap()
  const service = await install(server, hostilePage(trap.url))
  const frame = await openNeighbour(page)
  const report = async () =>
    (await service.call('neighbour', 'data.read', { name: 'report.json' })).data.value
  await expect.poll(report, { timeout: 30_000 }).toEqual([])
  // It has tried to leave as well.
  await expect(frame.locator('#keys')).toHaveCount(0)
  expect(trap.visits).toEqual([])
  trap.close()
})

test('nor does it call another browser', async ({ page, server }) => {
  const [stranger, friend] = [await openCallee(), await openCallee()]
  const callee = `<script>window.callee = '${stranger.url}'</script>`
  await install(server, `${callee}${scriptOf('./calls-out.js')}`)
  const frame = await openNeighbour(page)
  await expect(frame.getByText('All roads tried. New ways: none')).toBeVisible()
  // The app itself may call, and does so last: whatever left before has arrived by then.
  await page.evaluate((urls) => {
    const call = new RTCPeerConnection({ iceServers: [{ urls }] })
    call.createDataChannel('words')
    return call.setLocalDescription()
  }, friend.url)
  await expect.poll(() => friend.calls).toBeGreaterThan(0)
  expect(stranger.calls).toBe(0)
  for (const { close } of [stranger, friend]) close()
})

test('nor does it flood the app: its next call comes after an answer', async ({ page }) => {
  const flood = `<script>
    for (let id = 0; id < 2000; id++) {
      parent.postMessage({ type: 'call', id, method: 'ui.setTitle', params: {} }, '*')
      parent.postMessage({ type: 'error', message: 'x' }, '*')
      parent.postMessage({ type: 'noise' }, '*')
    }
    parent.postMessage({ type: 'ready' }, '*')
  </script>`
  const source = buildMiniprogSrcdoc({ page: 'main', ...pageDocument(flood) }, 'token', {
    host: 'web',
    pkg: 'flood',
    version: '1',
    page: 'main',
    query: {},
    tzOffsetMinutes: 0,
    theme: 'light',
    locale: 'en',
  })
  const [atOnce, afterAnswer] = await page.evaluate(async (srcdoc) => {
    const frame = Object.assign(document.createElement('iframe'), { srcdoc })
    frame.setAttribute('sandbox', 'allow-scripts')
    const heard: Record<string, number> = { call: 0, error: 0, noise: 0 }
    const hearUntil = (type: string) =>
      new Promise<typeof heard>((resolve) => {
        addEventListener('message', function hear({ data }) {
          heard[data.type] = (heard[data.type] ?? 0) + 1
          if (data.type !== type) return
          removeEventListener('message', hear)
          resolve({ ...heard })
        })
      })
    const ready = hearUntil('ready')
    document.body.append(frame)
    const before = await ready
    const next = hearUntil('call')
    frame.contentWindow?.postMessage({ __orbel: 'token', type: 'result', id: 0, value: null }, '*')
    return [before, await next]
  }, source)
  expect(atOnce).toMatchObject({ call: 200, noise: 0 })
  expect(atOnce.error).toBeLessThan(2000)
  expect(afterAnswer.call).toBe(201)
})

test('nor does it get what the user types, or more of their time than they give', async ({
  page,
  server,
}) => {
  await install(server, hostilePage(), { secrets: [{ name: 'KEY', domains: ['a.test'] }] })
  const frame = await openNeighbour(page)
  await answerProgram(page, 'Run here')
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
  // The secret's field had the keyboard: the bar at the foot comes back now, and moves that button.
  await expect(page.getByRole('navigation')).toBeVisible()
  await button(page, 'Delete mini program').tap()
  await button(page, 'Delete with its data').tap()
  await expect(page.getByText('Units', { exact: true })).toBeVisible()
  await expect(page.getByText('Neighbour', { exact: true })).toHaveCount(0)
})
