import {
  isLocalePreference,
  type Locale,
  type LocalePreference,
  type LocaleState,
} from '@/foundation/i18n/locale'
import { Listeners, type Unsubscribe } from '@/foundation/state/listeners'
import { readLocalJson, writeLocal } from '@/foundation/state/local-store'
import { DEFAULT_COLOR_PALETTE, isColorPalette } from '@/foundation/theme/palette'
import type { ColorPalette } from '@/foundation/theme/palette-tables'
import {
  isThemePreference,
  systemPrefersDark,
  type ThemePreference,
  type ThemeState,
  themeForPreference,
} from '@/foundation/theme/theme'
import { asPlainObject } from '@/foundation/values/json-values'
import type { Account } from '../account/account'

/** Each profile has its own copy of them. */
export const APPEARANCE_KEYS = {
  theme: 'orbel_theme_preference',
  palette: 'orbel_color_palette',
  locale: 'orbel_locale_preference',
}

/** Without an answer of the system the theme goes by the clock, so it is looked at each minute. */
const AUTO_THEME_CHECK_MS = 60_000

const resolveTheme = (preference: ThemePreference) =>
  themeForPreference(preference, systemPrefersDark())

export function detectSystemLocale(): Locale {
  return (globalThis.navigator?.language ?? 'en').toLowerCase().startsWith('zh') ? 'zh' : 'en'
}

function resolveLocale(preference: LocalePreference): Locale {
  return preference === 'en' || preference === 'zh' ? preference : detectSystemLocale()
}

export interface AppearanceMembers {
  getTheme(): Promise<ThemeState>
  getThemeSync(): ThemeState
  setTheme(preference: ThemePreference): ThemeState
  setColorPalette(palette: ColorPalette): ThemeState
  onThemeChanged(listener: (theme: ThemeState) => void): Unsubscribe
  getLocale(): Promise<LocaleState>
  getLocaleSync(): LocaleState
  getResolvedLocale(): Locale
  setLocale(preference: LocalePreference): LocaleState
  onLocaleChanged(listener: (locale: LocaleState) => void): Unsubscribe
}

export function openAppearance(account: Account) {
  let theme: ThemeState = {
    preference: 'auto',
    resolved: resolveTheme('auto'),
    palette: DEFAULT_COLOR_PALETTE,
  }
  let locale: LocaleState = { preference: 'auto', resolved: detectSystemLocale() }
  const themeListeners = new Listeners<ThemeState>()
  const localeListeners = new Listeners<LocaleState>()
  let stopFollowing = () => {}

  const keyOf = (name: keyof typeof APPEARANCE_KEYS) => account.storageKey(APPEARANCE_KEYS[name])
  const read = (name: keyof typeof APPEARANCE_KEYS, field: string) =>
    asPlainObject(readLocalJson(keyOf(name)))?.[field]
  const write = (name: keyof typeof APPEARANCE_KEYS, choice: object) =>
    writeLocal(keyOf(name), JSON.stringify({ ...choice, updatedAt: new Date().toISOString() }))

  function changeTheme(change: Partial<ThemeState>): ThemeState {
    theme = { ...theme, ...change }
    themeListeners.notifyEach(theme)
    return theme
  }

  function changeLocale(preference: LocalePreference): LocaleState {
    locale = { preference, resolved: resolveLocale(preference) }
    localeListeners.notifyEach(locale)
    return locale
  }

  function refreshAutoTheme(): void {
    if (theme.preference !== 'auto') return
    const resolved = resolveTheme('auto')
    if (resolved !== theme.resolved) changeTheme({ resolved })
  }

  /** Only while the user has no wish. */
  function followSystem(): void {
    stopFollowing()
    stopFollowing = () => {}
    if (theme.preference !== 'auto') return
    const query = globalThis.matchMedia?.('(prefers-color-scheme: dark)')
    query?.addEventListener('change', refreshAutoTheme)
    const timer = setInterval(refreshAutoTheme, AUTO_THEME_CHECK_MS)
    stopFollowing = () => {
      query?.removeEventListener('change', refreshAutoTheme)
      clearInterval(timer)
    }
  }

  function load(): void {
    const localePreference = read('locale', 'preference')
    changeLocale(isLocalePreference(localePreference) ? localePreference : 'auto')
    const themePreference = read('theme', 'preference')
    const preference = isThemePreference(themePreference) ? themePreference : 'auto'
    const palette = read('palette', 'palette')
    changeTheme({
      preference,
      palette: isColorPalette(palette) ? palette : DEFAULT_COLOR_PALETTE,
      resolved: resolveTheme(preference),
    })
    followSystem()
  }

  const members: AppearanceMembers = {
    async getTheme() {
      refreshAutoTheme()
      return theme
    },
    getThemeSync: () => theme,

    setTheme(value) {
      const preference = isThemePreference(value) ? value : 'auto'
      write('theme', { preference })
      const chosen = changeTheme({ preference, resolved: resolveTheme(preference) })
      followSystem()
      return chosen
    },

    setColorPalette(value) {
      const palette = isColorPalette(value) ? value : DEFAULT_COLOR_PALETTE
      write('palette', { palette })
      return changeTheme({ palette })
    },

    onThemeChanged: themeListeners.add,

    getLocale: async () => locale,
    getLocaleSync: () => locale,
    getResolvedLocale: () => locale.resolved,

    setLocale(preference) {
      write('locale', { preference })
      return changeLocale(preference)
    },

    onLocaleChanged: localeListeners.add,
  }

  load()
  const followLanguage = () => {
    const { preference, resolved } = locale
    if (preference === 'auto' && detectSystemLocale() !== resolved) changeLocale('auto')
  }
  globalThis.window?.addEventListener('languagechange', followLanguage)
  return {
    members,
    locale: members.getResolvedLocale,
    /** Another profile has its own. */
    reload: load,
    stop() {
      stopFollowing()
      globalThis.window?.removeEventListener('languagechange', followLanguage)
    },
  }
}

export type Appearance = ReturnType<typeof openAppearance>
