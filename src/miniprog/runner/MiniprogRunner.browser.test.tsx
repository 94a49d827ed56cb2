import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page as screen } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { MiniprogRequest } from '@/api/miniprog/host-api'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { setClient } from '@/foundation/client-access'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { asPlainObject } from '@/foundation/values/json-values'
import { MINIPROG_SHOW_EVENT } from '../bridge/show-event'
import { MiniprogRunner } from './MiniprogRunner'

/** Calls what is typed into its field, and tells in the title what it got and what the field holds. */
const PAGE = `<input id="field"><script>
  const token = %T%
  const field = document.getElementById('field')
  const send = (message) => parent.postMessage({ __orbel: token, ...message }, '*')
  const got = []
  addEventListener('message', ({ data }) => {
    if (data.__orbel !== token || data.id === 2) return
    got.push(data.event ?? data.error?.message ?? data.value)
    const text = field.value + ': ' + got.join(', ')
    send({ type: 'call', id: 2, method: 'ui.setTitle', params: { text } })
  })
  field.oninput = () => send({ type: 'call', id: 1, method: field.value })
  send({ type: 'call', id: 'no number', method: 'ui.setTitle', params: { text: 'Wrong' } })
  send({ type: 'ready' })
</script>`

const miniprogRequest = vi.fn()
let answerCall: (value: unknown) => void

beforeEach(() => {
  answerCall = () => expect.unreachable('No call waits for an answer')
  miniprogRequest.mockReset().mockImplementation(async ({ path, body }: MiniprogRequest) => {
    const data = await answer(path.replace('/api/client/miniapp', ''), asPlainObject(body)?.method)
    return data ? { ok: true, data } : { ok: false, status: 404, error: 'None', code: 'NOT_FOUND' }
  })
})

afterEach(() => vi.restoreAllMocks())

function answer(path: string, method: unknown): unknown {
  const manifest = { pkg: 'own', name: 'Own', version: '1.0.0', pages: ['main'], hosts: ['web'] }
  if (path === '/apps/own') return { manifest, updatedAt: '1', grants: [] }
  if (path.startsWith('/apps/own/page')) {
    const slots = { token: '%T%', env: '%E%', theme: '%S%' }
    return { page: 'main', updatedAt: '1', html: PAGE, slots }
  }
  if (path.startsWith('/apps/own/capabilities')) {
    return { host: 'web', lastHost: 'web', needsConfirm: false, degraded: false, items: [] }
  }
  if (path === '/apps/own/settings') return { orbels: [{ id: 'ada', name: 'Ada' }] }
  if (path === '/apps/own/tasks') {
    return { runs: [{ runId: 'r', status: 'succeeded', goal: 'Look', sessionId: 's' }] }
  }
  if (path === '/apps/own/timers') {
    return { timers: [{ name: 'daily', cron: '0 8 * * *', tz: 'UTC', kind: 'job', job: 'look' }] }
  }
  if (path === '/backup?pkg=own') {
    const backup = { path: 'a.zip', at: '2026-01-01T00:00:00.000Z', reason: 'auto', size: 1 }
    return { backups: [backup], schedule: { enabled: true, every: 'day', keep: 3 } }
  }
  if (path === '/apps/own/test') {
    return { validation: { ok: true, errors: [], warnings: [] }, results: [] }
  }
  if (method === 'task.run') return { follow: { method: 'task.wait', afterMs: 1 } }
  if (method === 'task.wait') {
    return new Promise((resolve) => {
      answerCall = (value) => resolve({ value })
    })
  }
  return undefined
}

async function openRunner(onBack = () => {}, onOpenTaskChat?: () => Promise<void>) {
  const auth = { user: { id: 'ann' }, timezone: null }
  const client = {
    miniprogRequest,
    getAuthStateSync: () => auth,
    onAuthStateChanged: () => () => {},
    onLocaleChanged: () => () => {},
  }
  setClient(client as never)
  return render(
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      <ClientProvider client={client as unknown as MobileClient}>
        <MiniprogRunner pkg="own" host="web" compact {...{ onBack, onOpenTaskChat }} />
      </ClientProvider>
    </I18nProvider>,
  )
}

test('the page goes on behind the other tabs, and keeps what it has', async () => {
  await openRunner()
  const field = screen.frameLocator(screen.getByTitle('Own')).getByRole('textbox')
  const title = screen.getByRole('heading', { level: 1 })
  await expect.element(title).toHaveTextContent('Own')
  await field.fill('task.run')
  const tasks = screen.getByRole('tab', { name: 'Tasks' })
  await expect.element(tasks).toHaveAttribute('aria-selected', 'true')
  await vi.waitFor(() => answerCall('done'), 25_000)
  await expect.element(title).toHaveTextContent('task.run: done')

  await screen.getByRole('tab', { name: 'Page' }).click()
  document.dispatchEvent(new CustomEvent(MINIPROG_SHOW_EVENT))
  await expect.element(title).toHaveTextContent('task.run: done, show')
})

test('a page hears that the user has set something for it', async () => {
  await openRunner()
  const title = screen.getByRole('heading', { level: 1 })
  await expect.element(title).toHaveTextContent('Own')
  await screen.getByRole('tab', { name: 'Settings' }).click()
  await screen.getByRole('combobox', { name: 'Executing orbel' }).selectOptions('Ada')
  await expect.element(title).toHaveTextContent(': show')
})

test('settings take no quick tap of users whom the page has led there, and any of those who open them', async () => {
  // No tap comes late enough.
  vi.spyOn(performance, 'now').mockReturnValue(1e9)
  const confirm = vi.spyOn(window, 'confirm').mockReturnValue(false)
  await openRunner()
  await screen.frameLocator(screen.getByTitle('Own')).getByRole('textbox').fill('secrets.open')
  const button = screen.getByRole('button', { name: 'Clear task history' })
  await button.click()
  expect(confirm).not.toHaveBeenCalled()
  await screen.getByRole('tab', { name: 'Settings' }).click()
  await button.click()
  await expect.poll(() => confirm).toHaveBeenCalledOnce()
})

test('a page hears in words that the network is gone', async () => {
  const answerOthers = miniprogRequest.getMockImplementation()
  const lost = { ok: false, status: 0, error: 'Failed to fetch', code: 'NETWORK_ERROR' }
  miniprogRequest.mockImplementation((request: MiniprogRequest) =>
    asPlainObject(request.body)?.method === 'data.read' ? lost : answerOthers?.(request),
  )
  await openRunner()
  const title = screen.getByRole('heading', { level: 1 })
  await expect.element(title).toHaveTextContent('Own')
  await screen.frameLocator(screen.getByTitle('Own')).getByRole('textbox').fill('data.read')
  await expect.element(title).toHaveTextContent('data.read: Network unavailable')
})

test('a slow deletion leaves the user where they have gone meanwhile', async () => {
  const answerOthers = miniprogRequest.getMockImplementation()
  let finish = (_: unknown) => {}
  miniprogRequest.mockImplementation((request: MiniprogRequest) => {
    if (request.method !== 'DELETE') return answerOthers?.(request)
    return new Promise((resolve) => {
      finish = resolve
    })
  })
  const onBack = vi.fn()
  const { unmount } = await openRunner(onBack)
  await screen.getByRole('tab', { name: 'Settings' }).click()
  await screen.getByRole('button', { name: 'Delete mini program' }).click()
  await screen.getByRole('button', { name: 'Delete with its data' }).click()
  await unmount()

  const listIsTold = new Promise((resolve) => {
    document.addEventListener(MINIPROG_SHOW_EVENT, resolve, { once: true })
  })
  finish({ ok: true, data: {} })
  await listIsTold
  expect(onBack).not.toHaveBeenCalled()
})

test.each([
  ['Clear task history', 'DELETE /apps/own/tasks'],
  ['Clear data', 'DELETE /apps/own/data'],
  ['Restore', 'POST /backup/restore'],
  ['Remove', 'DELETE /apps/own/timers?name=daily'],
])('"%s" takes nothing from a program before the user agrees', async (label, change) => {
  const changes = () =>
    miniprogRequest.mock.calls
      .map(([{ method, path }]) => `${method} ${path.replace('/api/client/miniapp', '')}`)
      .filter((request) => request === change)
  const confirm = vi.spyOn(window, 'confirm').mockReturnValue(false)
  await openRunner()
  await screen.getByRole('tab', { name: 'Settings' }).click()
  const button = screen.getByRole('button', { name: label, exact: true })
  await button.click()
  await expect.poll(() => confirm).toHaveBeenCalledOnce()
  await expect.element(button).toBeEnabled()
  expect(changes()).toEqual([])

  confirm.mockReturnValue(true)
  await button.click()
  await expect.poll(changes).toEqual([change])
})

test('results of the tests are still there after a look at another tab', async () => {
  await openRunner()
  await screen.getByRole('tab', { name: 'Debug' }).click()
  await screen.getByRole('button', { name: 'Run tests' }).click()
  await expect.element(screen.getByText('Validation passed')).toBeVisible()
  await screen.getByRole('tab', { name: 'Tasks' }).click()
  await screen.getByRole('tab', { name: 'Debug' }).click()
  await expect.element(screen.getByText('Validation passed')).toBeVisible()
})

test.each([
  ['Tasks', 'was opened', async () => {}],
  ['Page', "couldn't be opened", () => Promise.reject(new Error('Away'))],
])('a program begins with "%s" after a conversation that %s', async (tab, _, openTaskChat) => {
  const { unmount } = await openRunner(() => {}, openTaskChat)
  await screen.getByRole('tab', { name: 'Tasks' }).click()
  await screen.getByRole('button', { name: 'View task conversation' }).click()
  if (tab === 'Page') await expect.element(screen.getByText('Away')).toBeVisible()
  await unmount()
  await openRunner()
  await expect.element(screen.getByRole('tab', { selected: true })).toHaveTextContent(tab)
})
