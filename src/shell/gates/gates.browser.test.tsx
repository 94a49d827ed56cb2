import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import type { Locale } from '@/foundation/i18n/locale'
import { networkStatus } from '@/foundation/network/network-status'
import { type NetworkState, setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { type PlatformName, replacePlatform } from '@/platform/platform-name'
import { ShareForkDialog } from '../dialogs/ShareForkDialog'
import type { ShareFork } from '../dialogs/use-share-fork'
import { LegalLinks } from './LegalLinks'
import { OfflineBanner } from './OfflineBanner'
import { PrivacyConsentGate } from './PrivacyConsentGate'
import { VersionPolicyNotice } from './VersionPolicyDialogs'

beforeEach(() => localStorage.clear())
afterEach(() => replacePlatform('web'))

const renderApp = (
  children: ReactNode,
  client: Partial<MobileClient> = {},
  locale: Locale = 'en',
) =>
  render(
    <ClientProvider client={client as MobileClient}>
      <I18nProvider initialLocale={{ preference: locale, resolved: locale }}>
        {children}
      </I18nProvider>
    </ClientProvider>,
  )

const button = (name: string) => page.getByRole('button', { name, exact: true })

const Gate = () => <PrivacyConsentGate>The app</PrivacyConsentGate>
const app = () => page.getByText('The app', { exact: true })

test.each<[PlatformName, string[]]>([
  ['ios', ['Review again']],
  ['android', ['Exit app', 'Review again']],
])('on %s, nothing starts before the user agrees', async (platform, waysOn) => {
  setHost(createMemoryHost())
  replacePlatform(platform)
  const client = { getServerUrl: () => 'https://orbel.example' }
  const { unmount } = await renderApp(<Gate />, client)
  await button('Disagree').click()
  await expect.element(app()).not.toBeInTheDocument()
  const offered = page.getByRole('button').elements()
  expect(offered.map((element) => element.textContent)).toEqual(waysOn)

  await button('Review again').click()
  await button('Agree').click()
  await expect.element(app()).toBeVisible()
  await unmount()
  await renderApp(<Gate />, client)
  await expect.element(app()).toBeVisible()
})

test('a browser asks for no consent', async () => {
  await renderApp(<Gate />)
  await expect.element(app()).toBeVisible()
})

test.each<[Locale, string, string]>([
  ['en', 'User Agreement', 'https://orbel.example/terms/en'],
  ['en', 'Privacy Policy', 'https://orbel.example/privacy/en'],
  ['zh', '隐私政策', 'https://orbel.example/privacy'],
])('in %s, "%s" opens %s', async (locale, name, url) => {
  const openWebPreview = vi.fn(async () => undefined)
  const client = { getServerUrl: () => 'https://orbel.example/', openWebPreview }
  await renderApp(<LegalLinks />, client, locale)
  await page.getByRole('link', { name }).click()
  expect(openWebPreview).toHaveBeenCalledWith(url)
})

test('recommends a newer version once after each sign-in', async () => {
  const policy = { level: 'recommended', minVersion: '9.0.0', title: 'News', message: 'Update' }
  let tellOfRefresh = () => {}
  const client = {
    getAuthStateSync: () => ({ versionPolicy: policy }),
    onAuthStateChanged(listener: () => void) {
      tellOfRefresh = listener
      return () => undefined
    },
  } as unknown as MobileClient
  const { unmount } = await renderApp(<VersionPolicyNotice />, client)
  const dialog = page.getByRole('dialog', { name: 'News' })
  await expect.element(dialog).toHaveTextContent('Minimum version: 9.0.0')
  await button('Later').click()
  tellOfRefresh()
  await expect.element(dialog).not.toBeInTheDocument()

  await unmount()
  await renderApp(<VersionPolicyNotice />, client)
  await expect.element(dialog).toBeVisible()
})

test('dialogs that come by themselves come one after another', async () => {
  const policy = { level: 'recommended', minVersion: '9', title: 'News', message: 'Update' }
  const client = {
    getAuthStateSync: () => ({ versionPolicy: policy }),
    onAuthStateChanged: () => () => undefined,
  } as unknown as MobileClient
  const share: ShareFork = {
    token: 'a-shared-chat',
    busy: false,
    error: null,
    fork: async () => undefined,
    dismiss: () => undefined,
  }
  await renderApp(
    <>
      <VersionPolicyNotice />
      <ShareForkDialog share={share} canUseCloud onLogin={() => undefined} />
    </>,
    client,
  )
  await expect.element(page.getByRole('dialog', { name: 'News' })).toBeVisible()
  expect(page.getByRole('dialog').elements()).toHaveLength(1)
  await button('Later').click()
  await expect.element(page.getByRole('dialog')).toHaveTextContent('a-shared')
})

test('tells that the phone is offline, until it is back', async () => {
  onTestFinished(() => networkStatus.stop())
  let tell = (_: NetworkState) => {}
  const offline: NetworkState = { connected: false, connectionType: 'none' }
  setHost(
    createMemoryHost({
      network: {
        state: async () => offline,
        onChange(listener) {
          tell = listener
          return () => undefined
        },
      },
    }),
  )
  replacePlatform('ios')
  await renderApp(<OfflineBanner />)
  const banner = page.getByText(/Network unavailable/)
  await expect.element(banner).toBeVisible()
  tell({ connected: true, connectionType: 'wifi' })
  await expect.element(banner).not.toBeInTheDocument()
})
