import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { LocaleState } from '@/foundation/i18n/locale'
import { Listeners } from '@/foundation/state/listeners'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import type { ThemeState } from '@/foundation/theme/theme'
import { type AppearanceMembers, appearanceMembers } from './appearance'

let profile: string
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
  vi.stubGlobal('window', globalThis)
  profile = 'u1'
  const themeListeners = new Listeners<ThemeState>()
  themes = []
  themeListeners.add((theme) => themes.push(theme))
  appearance = appearanceMembers({
    theme: { preference: 'auto', resolved: 'light', palette: 'violet' },
    themeListeners,
    themeMediaCleanup: null,
    themeSunsetTimer: null,
    locale: { preference: 'auto', resolved: 'en' },
    localeListeners: new Listeners<LocaleState>(),
    _accountStorageKey: (key) => `${key}__${profile}`,
  })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

it('follows the system only while the user has no wish', () => {
  appearance._loadTheme()
  system.matches = true
  system.change?.()
  expect(appearance.getThemeSync().resolved).toBe('dark')

  expect(appearance.setTheme('light')).toMatchObject({ preference: 'light', resolved: 'light' })
  expect(system.change).toBeUndefined()
  expect(vi.getTimerCount()).toBe(0)

  const told = themes.length
  expect(appearance.setTheme('blue' as 'light')).toMatchObject({ preference: 'auto' })
  appearance._refreshAutoTheme()
  expect(themes.length).toBe(told + 1)
})

it('turns dark in the evening where the system has no opinion', async () => {
  vi.stubGlobal('matchMedia', undefined)
  vi.setSystemTime(new Date(2026, 0, 1, 18, 59, 30))
  appearance._loadTheme()
  expect(appearance.getThemeSync().resolved).toBe('light')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(themes.at(-1)?.resolved).toBe('dark')
})

it('keeps the choices of each profile apart', () => {
  appearance.setTheme('dark')
  appearance.setColorPalette('mint')
  appearance.setLocale('en')
  profile = 'u2'
  appearance._loadTheme()
  appearance._loadLocale()
  expect(appearance.getThemeSync()).toMatchObject({ preference: 'auto', palette: 'violet' })
  expect(appearance.getLocaleSync()).toEqual({ preference: 'auto', resolved: 'zh' })
  profile = 'u1'
  appearance._loadTheme()
  appearance._loadLocale()
  expect(appearance.getThemeSync()).toMatchObject({ preference: 'dark', palette: 'mint' })
  expect(appearance.getLocaleSync()).toEqual({ preference: 'en', resolved: 'en' })

  vi.stubGlobal('navigator', { language: 'zh' })
  appearance._refreshAutoLocale()
  expect(appearance.getResolvedLocale()).toBe('en')
})
