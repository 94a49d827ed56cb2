import { expect, test, vi } from 'vitest'
import { page as screen } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { setClient } from '@/foundation/client-access'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import type { Shell } from '../use-shell'
import { MiniprogPane } from './MiniprogPane'

test.each([
  ['opens for who waits for it', null, 1],
  ['leaves alone who has opened a program meanwhile', 'units', 0],
  ['leaves alone who has gone elsewhere', undefined, 0],
])('a new chat that comes late %s', async (_, seenByThen, opened) => {
  let arrive = (_: unknown) => {}
  const client = {
    createSession: () =>
      new Promise((resolve) => {
        arrive = resolve
      }),
    canUseCloudChat: () => true,
    miniprogRequest: async () => ({ ok: true, data: { apps: [] } }),
    getAuthStateSync: () => ({ user: { id: 'ann' }, timezone: null }),
    onAuthStateChanged: () => () => {},
    onLocaleChanged: () => () => {},
  } as unknown as MobileClient
  setClient(client)
  const openConversation = vi.fn()
  const seedComposer = vi.fn()
  const pane = (openMiniprog: string | null) => {
    const navigation = { at: { openMiniprog }, openConversation, seedComposer }
    const shell = { navigation, shortcuts: {} } as unknown as Shell
    return (
      <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
        <ClientProvider client={client}>
          <MiniprogPane shell={shell} />
        </ClientProvider>
      </I18nProvider>
    )
  }
  const { rerender, unmount } = await render(pane(null))
  await screen.getByRole('button', { name: 'New mini program' }).click()
  if (seenByThen === undefined) await unmount()
  else await rerender(pane(seenByThen))
  arrive({ id: 'chat' })
  await new Promise((resolve) => setTimeout(resolve))
  expect(openConversation).toHaveBeenCalledTimes(opened)
  expect(seedComposer).toHaveBeenCalledTimes(opened)
})
