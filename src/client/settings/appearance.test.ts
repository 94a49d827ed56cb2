import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import type { ThemeState } from '@/foundation/theme/theme'
import type { Account } from '../account/account'
import { type Appearance, type AppearanceMembers, openAppearance } from './appearance'

const page = Object.assign(new EventTarget(), {
  matchMedia: (query: string) => globalThis.matchMedia(query),
})
let profile: string
let opened: Appearance
let appearance: AppearanceMembers
let themes: ThemeState[]
let system: { matches: boolean; change?: () => void }

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('navigator', { language: 'zh-TW' })
  stubLocalStorage()
  system = { matches: false }
  const query = {
    get matches() {
      return system.matches
    },
    addEventListener: (_: string, listener: () => void) => {
      system.change = listener
    },
    removeEventListener: () => {
      system.change = undefined
    },
  }
  vi.stubGlobal('matchMedia', () => query)
  vi.stubGlobal('window', page)
  profile = 'u1'
  open()
})

function open(): void {
  const account = { storageKey: (key) => `${key}__${profile}` } as Partial<Account> as Account
  opened = openAppearance(account)
  appearance = opened.members
  themes = []
  appearance.onThemeChanged((theme) => themes.push(theme))
}
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

it('follows the system only while the user has no wish', () => {
  system.matches = true
  system.change?.()
  expect(appearance.getThemeSync().resolved).toBe('dark')

  expect(appearance.setTheme('light')).toMatchObject({ preference: 'light', resolved: 'light' })
  expect(system.change).toBeUndefined()
  expect(vi.getTimerCount()).toBe(0)

  const told = themes.length
  expect(appearance.setTheme('blue' as 'light')).toMatchObject({ preference: 'auto' })
  void appearance.getTheme()
  expect(themes.length).toBe(told + 1)
})

it('turns dark in the evening where the system has no opinion', async () => {
  vi.stubGlobal('matchMedia', undefined)
  vi.setSystemTime(new Date(2026, 0, 1, 18, 59, 30))
  open()
  expect(appearance.getThemeSync().resolved).toBe('light')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(themes.at(-1)?.resolved).toBe('dark')
})

it('keeps the choices of each profile apart', () => {
  appearance.setTheme('dark')
  appearance.setColorPalette('mint')
  appearance.setLocale('en')
  profile = 'u2'
  opened.reload()
  expect(appearance.getThemeSync()).toMatchObject({ preference: 'auto', palette: 'violet' })
  expect(appearance.getLocaleSync()).toEqual({ preference: 'auto', resolved: 'zh' })
  profile = 'u1'
  opened.reload()
  expect(appearance.getThemeSync()).toMatchObject({ preference: 'dark', palette: 'mint' })
  expect(appearance.getLocaleSync()).toEqual({ preference: 'en', resolved: 'en' })

  vi.stubGlobal('navigator', { language: 'zh' })
  page.dispatchEvent(new Event('languagechange'))
  expect(appearance.getResolvedLocale()).toBe('en')
})
