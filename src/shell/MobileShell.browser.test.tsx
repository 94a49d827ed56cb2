import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { getHost, type MiniprogShortcutTarget, setHost } from '@/platform/host'
import '@/foundation/styles/index.css'
import { ClientProvider } from '@/client/ClientProvider'
import { openClient } from '@/client/open-client'
import { harnessAccessKeys } from '@/computer/link/access-keys'
import { setClient } from '@/foundation/client-access'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { Listeners } from '@/foundation/state/listeners'
import { toggleMiniprogShortcut } from '@/miniprog/links/shortcut-list'
import { loadCredentials } from '@/platform/credentials/credentials'
import { createMemoryHost } from '@/platform/host.memory'
import { type PlatformName, replacePlatform } from '@/platform/platform-name'
import { withoutPhone } from '@/platform/without-phone'
import { PrivacyConsentGate } from './gates/PrivacyConsentGate'
import { MobileShell } from './MobileShell'
// The shell loads them when they are needed, which takes a busy machine longer than a test may.
import './SignedInShell'
import './panes/late-screens'

vi.mock('@/miniprog/MiniprogPage', () => ({
  MiniprogPage: ({ openPkg }: { openPkg: string | null }) => <p>Open: {openPkg ?? 'none'}</p>,
}))

let signInAnswer: object

beforeEach(() => {
  localStorage.clear()
  vi.spyOn(window, 'fetch').mockImplementation(async (url) => {
    if (String(url).includes('/api/client/login')) return Response.json(signInAnswer)
    throw new TypeError('The phone is offline')
  })
  for (const level of ['debug', 'info', 'warn'] as const) {
    vi.spyOn(console, level).mockImplementation(() => {})
  }
})
afterEach(() => {
  replacePlatform('web')
  vi.restoreAllMocks()
})

interface Start {
  platform?: PlatformName
  signedIn?: boolean
  /** What the user tapped to start the app. */
  launchUrl?: string
  shortcut?: MiniprogShortcutTarget
  /** The orbel's home chat whose reminder was tapped. */
  reminder?: string
  mode?: 'proxy' | 'direct'
}

/** The app on a phone without a network, and what the phone can do to it. */
async function startPhone(start: Start = {}) {
  const { platform = 'android', signedIn = true, mode = 'proxy' } = start
  const { launchUrl = null, shortcut = null, reminder } = start
  const phone = {
    pressBack: new Listeners<boolean>(),
    openUrl: new Listeners<string>(),
    setActive: new Listeners<boolean>(),
    tapShortcut: new Listeners<MiniprogShortcutTarget>(),
    exit: vi.fn(async () => undefined),
  }
  replacePlatform(platform)
  setHost(
    createMemoryHost({
      app: {
        takeLaunchUrl: async () => launchUrl,
        onUrlOpen: phone.openUrl.add,
        onActiveChange: phone.setActive.add,
        onBackButton: phone.pressBack.add,
        keepBackSteps: () => undefined,
        exit: phone.exit,
      },
      shortcuts: {
        ...withoutPhone.shortcuts,
        takePendingTarget: async () => shortcut,
        onLaunch: phone.tapShortcut.add,
      },
    }),
  )
  const { client, account, reminders } = openClient(await loadCredentials(getHost().credentials))
  setClient(client)
  signInAnswer = { user: { id: 'u1', username: 'rain' }, accessToken: 'token', mode }
  const signIn = () => client.login('rain', 'password')
  if (signedIn) {
    localStorage.setItem('orbel_privacy_consent', '1')
    await signIn()
  }
  if (reminder) reminders.open(reminder)
  await render(
    <ClientProvider client={client}>
      <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
        <PrivacyConsentGate>
          <MobileShell />
        </PrivacyConsentGate>
      </I18nProvider>
    </ClientProvider>,
  )
  return { ...phone, client, account, signIn }
}

const title = (name: string) => page.getByRole('heading', { level: 1, name, exact: true })
const button = (name: string) => page.getByRole('button', { name, exact: true })
const module = (name: string) => page.getByRole('navigation').getByRole('button', { name })

test('the first start asks for consent, and a shared chat waits for the sign-in', async () => {
  const launchUrl = 'orbel://share/abcdefgh12345678/fork'
  const { signIn } = await startPhone({ signedIn: false, launchUrl })
  await button('Agree').click()
  await expect.element(button('Sign in')).toBeVisible()
  await signIn()
  await expect.element(page.getByRole('dialog')).toHaveTextContent('abcdefgh…')
})

test('a reminder tapped while signed out leads to its chat after the sign-in', async () => {
  const { client, signIn } = await startPhone({ signedIn: false, reminder: 'home-1' })
  const open = vi.spyOn(client, 'openCloudOrbelHome')
  await button('Agree').click()
  await expect.element(button('Sign in')).toBeVisible()
  await signIn()
  await expect.poll(() => open.mock.calls[0]?.[0]).toBe('home-1')
})

test('whoever needs another account for a shared chat finds the settings free for it', async () => {
  await startPhone({ mode: 'direct', launchUrl: 'orbel://share/abcdefgh12345678/fork' })
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: 'Sign in' }).click()
  await expect.element(title('Settings')).toBeVisible()
  await expect.element(dialog).not.toBeInTheDocument()
  await module('Chat').click()
  await expect.element(dialog).toHaveTextContent('abcdefgh…')
})

test('whoever signs in next reaches no computer by a password that was typed before', async () => {
  const { client, signIn } = await startPhone()
  await expect.element(title('Chat')).toBeVisible()
  harnessAccessKeys.set('studio', new Uint8Array(32))
  await client.logout()
  signInAnswer = { ...signInAnswer, user: { id: 'u2', username: 'sun' } }
  await signIn()
  await expect.poll(() => harnessAccessKeys.size).toBe(0)
})

test('a link to a shared chat that comes while another is copied is next', async () => {
  const { client, openUrl } = await startPhone({ launchUrl: 'orbel://share/first-chat/fork' })
  const copy = await client.createSession({ title: 'The first chat' })
  let finish = () => {}
  vi.spyOn(client, 'forkShare').mockReturnValue(
    new Promise((resolve) => {
      finish = () => resolve(copy)
    }),
  )
  await button('Continue on this device').click()
  openUrl.notify('orbel://share/second-chat/fork')
  finish()
  await expect.element(page.getByRole('banner').first()).toHaveTextContent('The first chat')
  await expect.element(button('Continue on this device')).toBeEnabled()
  await expect.element(page.getByRole('dialog')).toHaveTextContent('second-c…')
})

test('Back leads step by step to the chats, and only a second press out of the app', async () => {
  const { pressBack, exit } = await startPhone()
  await module('Settings').click()
  await page.getByRole('main').getByRole('button', { name: 'Notes', exact: true }).click()
  await expect.element(title('Notes')).toBeVisible()
  pressBack.notify(false)
  await expect.element(title('Settings')).toBeVisible()
  pressBack.notify(false)
  await expect.element(title('Chat')).toBeVisible()
  pressBack.notify(false)
  await expect.element(page.getByText('Press back again to exit')).toBeVisible()
  expect(exit).not.toHaveBeenCalled()
  pressBack.notify(false)
  expect(exit).toHaveBeenCalledOnce()
})

test.each<[string, Start]>([
  ['a link', { launchUrl: 'orbel://miniprog/weather' }],
  ['a shortcut', { shortcut: { kind: 'open', pkg: 'weather' } }],
])('%s that starts the app opens its mini program', async (_, start) => {
  const { pressBack } = await startPhone(start)
  await expect.element(page.getByText('Open: weather')).toBeVisible()
  pressBack.notify(false)
  await expect.element(page.getByText('Open: none')).toBeVisible()
  pressBack.notify(false)
  await expect.element(title('Chat')).toBeVisible()
})

test('links and shortcuts are followed while the app runs', async () => {
  const { openUrl, tapShortcut } = await startPhone()
  await expect.element(title('Chat')).toBeVisible()
  openUrl.notify('https://elsewhere.example/')
  openUrl.notify('orbel://miniprog')
  await expect.element(title('Mini programs')).toBeVisible()
  await module('Chat').click()
  tapShortcut.notify({ kind: 'tab' })
  await expect.element(title('Mini programs')).toBeVisible()
})

test('holding the mini programs offers those at hand; the finger lifts on one to open it', async () => {
  for (const name of ['Weather', 'Diary']) {
    toggleMiniprogShortcut('u1', { pkg: name.toLowerCase(), name })
  }
  await startPhone()
  await expect.element(module('Mini programs')).toBeVisible()
  const target = module('Mini programs').element()
  const point = (type: string, at: Element) => {
    const { x, y, width, height } = at.getBoundingClientRect()
    const place = { clientX: x + width / 2, clientY: y + height / 2 }
    target.dispatchEvent(new PointerEvent(type, { pointerId: 1, bubbles: true, ...place }))
  }
  point('pointerdown', target)
  const diary = page.getByRole('menuitem', { name: 'Diary' })
  await expect.element(diary).toBeVisible()
  point('pointerup', diary.element())
  await expect.element(page.getByText('Open: diary')).toBeVisible()
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
})

test('in the background the app gives memory back; a mini program hears that it is seen again', async () => {
  const { setActive, client } = await startPhone({ shortcut: { kind: 'tab' } })
  const release = vi.spyOn(client, 'releaseMemoryPressure')
  const shown = vi.fn()
  document.addEventListener('orbel:miniprog-show', shown, { once: true })
  await expect.element(title('Mini programs')).toBeVisible()
  setActive.notify(false)
  expect(release).toHaveBeenCalledWith('background')
  expect(shown).not.toHaveBeenCalled()
  setActive.notify(true)
  expect(shown).toHaveBeenCalledOnce()
})

test('on an iPhone a swipe from the left goes back, but not below a dialog or as text is selected', async () => {
  const { account } = await startPhone({ platform: 'ios' })
  const swipe = async (target: Element, meanwhile = () => {}) => {
    const at = (clientX: number) => [new Touch({ identifier: 1, target, clientX, clientY: 300 })]
    const send = (type: string, touches: Touch[]) =>
      target.dispatchEvent(new TouchEvent(type, { touches, bubbles: true }))
    send('touchstart', at(20))
    meanwhile()
    await new Promise((resolve) => setTimeout(resolve, 50))
    send('touchmove', at(120))
    send('touchend', [])
  }
  await module('Settings').click()
  await expect.element(title('Settings')).toBeVisible()
  const main = page.getByRole('main').element()
  await swipe(main)
  await expect.element(title('Chat')).toBeVisible()

  await module('Settings').click()
  await swipe(main, () => document.getSelection()?.selectAllChildren(main))
  document.getSelection()?.empty()
  account.reportFailure({ code: 'AUTH_EXPIRED' })
  await expect.element(page.getByRole('dialog')).toBeVisible()
  await swipe(page.getByRole('dialog').element())
  await button('Cancel').click()
  await expect.element(title('Settings')).toBeVisible()
})
