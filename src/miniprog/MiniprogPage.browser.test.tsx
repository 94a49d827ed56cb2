/*
 * Renders the page under a played clock and counts the requests it makes while each of them gets
 * the same failing answer. The fake client goes in both through `setClient` and through the
 * provider, so code that uses either one meets that answer. The count after five seconds is
 * compared with the count a minute later, which tells a page that keeps asking from one that has
 * given up.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { setClient } from '@/foundation/client-access'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { MiniprogPage } from './MiniprogPage'

// In memory, copies are kept without a wait that the played clock knows nothing of.
Reflect.deleteProperty(globalThis, 'indexedDB')
beforeEach(() => {
  vi.useFakeTimers()
  // Vitest runs a function returned from `beforeEach` as cleanup after the test, so the real clock
  // comes back.
  return () => void vi.useRealTimers()
})

const REFUSED = { ok: false, status: 401, error: 'Sign in again', code: 'AUTH_EXPIRED' }
const LOST = { ok: false, status: 0, error: 'Failed to fetch', code: 'NETWORK_ERROR' }

test.each([
  ['the list is looked for again while the network is away', null, LOST, true],
  ['an open program is, too', 'own', LOST, true],
  ['a refused sign-in ends it: each look would ask the user to sign in', null, REFUSED, false],
  ['the same with an open program', 'own', REFUSED, false],
])('%s', async (_, openPkg, answer, goesOn) => {
  const miniprogRequest = vi.fn(async () => answer)
  const client = {
    miniprogRequest,
    getAuthStateSync: () => ({ user: { id: 'ann' }, timezone: null }),
    onAuthStateChanged: () => () => {},
    onLocaleChanged: () => () => {},
  } as unknown as MobileClient
  setClient(client)
  await render(
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      <ClientProvider client={client}>
        <MiniprogPage
          signedIn
          compact
          host="web"
          onRequestLogin={() => {}}
          onCreate={() => {}}
          openPkg={openPkg}
          onOpenPkgChange={() => {}}
        />
      </ClientProvider>
    </I18nProvider>,
  )
  await vi.advanceTimersByTimeAsync(5_000)
  const asked = miniprogRequest.mock.calls.length
  // Without a first request, the comparison below would also pass for a page that never asks.
  expect(asked).toBeGreaterThan(0)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(miniprogRequest.mock.calls.length > asked).toBe(goesOn)
})
