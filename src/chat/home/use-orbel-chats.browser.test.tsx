/*
 * Checks that a home chat which arrives late does not pull the user out of a chat opened
 * meanwhile. Both ways of opening wait on one promise that the test resolves by hand, so the
 * selection can change in between.
 */
import { expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import type { SessionDetail } from '@/client/chats/session-records'
import type { MobileClient } from '@/client/mobile-client'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { chatOf, testScreen } from '../state/test-core'
import type { CloudRoster } from './use-cloud-roster'
import { type OrbelChats, useOrbelChats } from './use-orbel-chats'

const en = { preference: 'en', resolved: 'en' } as const

test.each<[string, (chats: OrbelChats) => Promise<unknown>]>([
  [
    'an orbel’s home chat',
    (chats) => chats.openOrbelHome({ id: 'o1', name: 'Ada', homeSessionId: 'home' }),
  ],
  ['the butler', (chats) => chats.enableCloudButler()],
])('whoever opens another chat while %s is on its way stays there', async (_, open) => {
  const home = chatOf('home', [])
  // Replaced by the promise's own resolver just below; calling it lets either load finish.
  let arrive = () => {}
  const arrival = new Promise<void>((resolve) => {
    arrive = resolve
  })
  const { core } = testScreen([chatOf('c1', []), chatOf('c2', [])], {
    // Nothing is at hand at once, so opening has to take the waiting path.
    peekCloudOrbelHomeSync: () => null,
    openCloudOrbelHome: () => arrival.then(() => home),
    ensureCloudButler: () => arrival.then(() => ({ session: home as SessionDetail })),
    markSessionRead: vi.fn(),
  } as Partial<MobileClient>)
  const { result } = await renderHook(() => useOrbelChats(core, {} as CloudRoster), {
    wrapper: ({ children }) => <I18nProvider initialLocale={en}>{children}</I18nProvider>,
  })
  // Must start before the selection changes: the hook notes the selected chat synchronously in
  // this call and compares it after the load.
  const opening = open(result.current)
  core.go({ selectedId: 'c2' })
  arrive()
  expect(await opening).toBeUndefined()
  expect(core.store.get().selectedId).toBe('c2')
})
