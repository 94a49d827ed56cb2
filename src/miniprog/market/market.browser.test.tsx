/*
 * Drives the mini program page in a browser against a client that answers from a table. The first
 * test goes from the grid through the dialog into the trial, where the page in TRIAL talks over
 * the real bridge and reports the outcome in a toast. The second spoils the market's entry in the
 * table to make the load fail, then puts it back and retries. The table is shared by the tests, so
 * a changed entry has to be restored.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page as screen } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { MiniprogRequest } from '@/api/miniprog/host-api'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { setClient } from '@/foundation/client-access'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { MiniprogPage } from '../MiniprogPage'

/** Tells in a toast what it got of the map, and what became of a call that needs an account. */
const TRIAL = `<script>
  let tile
  const send = (id, method, params) => parent.postMessage({ __orbel: %T%, type: 'call', id, method, params }, '*')
  addEventListener('message', ({ data }) => {
    if (data.id === 1) tile = data.value
    if (data.id === 1) send(2, 'task.run', {})
    if (data.id === 2) send(4, 'ui.toast', { text: tile + ' ' + data.error.code + ': ' + data.error.message })
  })
  // No page could open with it.
  send(3, 'ui.navigate', { query: { id: 1n } })
  send(1, 'map.tile', { z: 0, x: 0, y: 0 })
</script>`

/**
 * Installed with an update waiting: the grid must show the update tag, and the dialog must offer
 * the update in place of the install button.
 */
const ITEM = {
  pkg: 'habits',
  name: 'Habits',
  icon: '✅',
  version: '2.0.0',
  tagline: '习惯',
  taglineEn: 'Every day',
  installed: [{ pkg: 'habits', update: true, fromMarket: true, modified: false }],
}
/**
 * Keyed by method and path without the common prefix; a request that is not listed succeeds with
 * undefined data. `slots.token` names the mark that TRIAL carries where its token belongs.
 */
const ANSWERS: Record<string, unknown> = {
  'GET /apps': { apps: [] },
  'GET /market': { apps: [ITEM] },
  'GET /market/habits': {
    app: { ...ITEM, readme: 'A list for **today**', changelog: '', permissions: [], seed: {} },
  },
  'GET /market/habits/trial': {
    page: 'today',
    updatedAt: '1',
    html: TRIAL,
    slots: { token: '%T%', env: '%E%', theme: '%S%' },
  },
}

const miniprogRequest = vi.fn(async ({ method, path }: MiniprogRequest) => ({
  ok: true,
  data: ANSWERS[`${method} ${path.replace('/api/client/miniapp', '')}`],
}))

beforeEach(() => {
  const auth = { user: { id: 'ann' }, timezone: null }
  const client = {
    miniprogRequest,
    // A plain word in place of an image, so that the toast can show that the tile reached the
    // page.
    miniprogMapTile: async () => ({ ok: true, data: 'the-world' }),
    getAuthStateSync: () => auth,
    onAuthStateChanged: () => () => {},
    onLocaleChanged: () => () => {},
  }
  setClient(client as never)
  return render(
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      <ClientProvider client={client as unknown as MobileClient}>
        <MiniprogPage signedIn onRequestLogin={() => {}} onCreate={() => {}} host="desktop" />
      </ClientProvider>
    </I18nProvider>,
  ).then(() => undefined)
})

test('a program of the market can be read about and tried, without the account', async () => {
  await screen.getByRole('radio', { name: 'Market' }).click()
  // The pattern needs name, English tagline and tag in this order, so it also proves that the
  // locale 'en' picks `taglineEn`.
  await screen.getByRole('button', { name: /Habits.*Every day.*Update/ }).click()
  const dialog = screen.getByRole('dialog')
  // The exact match finds 'today' only as an element of its own, which it is once the bold mark in
  // the readme has been rendered.
  await expect.element(dialog.getByText('today', { exact: true })).toBeVisible()
  await expect.element(dialog.getByRole('button', { name: 'Update to v2.0.0' })).toBeVisible()
  await expect.element(dialog.getByRole('button', { name: 'Install' })).not.toBeInTheDocument()
  // The toast expected below joins two answers: the tile from call 1, and the refusal of
  // `task.run` from call 2, which the page sends only after call 1 has been answered.
  await dialog.getByRole('radio', { name: 'Try it' }).click()
  await expect
    .element(screen.getByText('the-world TRIAL_ONLY: Available after you install'))
    .toBeVisible()
})

test('a market that could not be loaded can be tried again', async () => {
  const answer = ANSWERS['GET /market']
  // An answer without `apps` makes the load fail, although the request itself succeeds.
  ANSWERS['GET /market'] = {}
  await screen.getByRole('radio', { name: 'Market' }).click()
  const retry = screen.getByRole('button', { name: 'Retry' })
  await expect.element(retry).toBeVisible()
  // Restored before the click, since the retry asks again at once.
  ANSWERS['GET /market'] = answer
  await retry.click()
  await expect.element(screen.getByRole('button', { name: /Habits/ })).toBeVisible()
})
