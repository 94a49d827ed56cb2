import type { Locale, LocalePreference, LocaleState } from '@/foundation/i18n/locale'
import type { Unsubscribe } from '@/foundation/state/listeners'
import { DEFAULT_COLOR_PALETTE, isColorPalette } from '@/foundation/theme/palette'
import {
  type ColorPalette,
  isThemePreference,
  systemPrefersDark,
  type ThemePreference,
  type ThemeState,
  themeForPreference,
} from '@/foundation/theme/theme'
import type { MobileClient } from '../mobile-client'
import {
  COLOR_PALETTE_KEY,
  LOCALE_PREFERENCE_KEY,
  readColorPalette,
  readLocalePreference,
  readThemePreference,
  THEME_PREFERENCE_KEY,
  writeColorPalette,
  writeLocalePreference,
  writeThemePreference,
} from './preference-records'

/** Without an answer of the system the theme goes by the clock, so it is looked at each minute. */
const AUTO_THEME_CHECK_MS = 60_000

export const resolveTheme = (preference: ThemePreference) =>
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
  _loadTheme(): void
  _loadLocale(): void
  _syncThemeAutoListeners(): void
  _refreshAutoTheme(): void
  _refreshAutoLocale(): void
  _cloudLocale(): Locale
}

export function appearanceMembers(
  client: Pick<
    MobileClient,
    | 'theme'
    | 'themeListeners'
    | 'themeMediaCleanup'
    | 'themeSunsetTimer'
    | 'locale'
    | 'localeListeners'
    | '_accountStorageKey'
  >,
): AppearanceMembers {
  function changeTheme(change: Partial<ThemeState>): ThemeState {
    client.theme = { ...client.theme, ...change }
    client.themeListeners.notifyEach(client.theme)
    return client.theme
  }

  function changeLocale(preference: LocalePreference): LocaleState {
    client.locale = { preference, resolved: resolveLocale(preference) }
    client.localeListeners.notifyEach(client.locale)
    return client.locale
  }

  function refreshAutoTheme(): void {
    if (client.theme.preference !== 'auto') return
    const resolved = resolveTheme('auto')
    if (resolved !== client.theme.resolved) changeTheme({ resolved })
  }

  function syncThemeAutoListeners(): void {
    client.themeMediaCleanup?.()
    client.themeMediaCleanup = null
    if (client.themeSunsetTimer) clearInterval(client.themeSunsetTimer)
    client.themeSunsetTimer = null
    if (client.theme.preference !== 'auto') return

    const query = globalThis.matchMedia?.('(prefers-color-scheme: dark)')
    query?.addEventListener('change', refreshAutoTheme)
    client.themeMediaCleanup = () => query?.removeEventListener('change', refreshAutoTheme)
    client.themeSunsetTimer = setInterval(refreshAutoTheme, AUTO_THEME_CHECK_MS)
  }

  return {
    async getTheme() {
      refreshAutoTheme()
      return client.theme
    },
    getThemeSync: () => client.theme,

    setTheme(value) {
      const preference = isThemePreference(value) ? value : 'auto'
      writeThemePreference(client._accountStorageKey(THEME_PREFERENCE_KEY), preference)
      const theme = changeTheme({ preference, resolved: resolveTheme(preference) })
      syncThemeAutoListeners()
      return theme
    },

    setColorPalette(value) {
      const palette = isColorPalette(value) ? value : DEFAULT_COLOR_PALETTE
      writeColorPalette(client._accountStorageKey(COLOR_PALETTE_KEY), palette)
      return changeTheme({ palette })
    },

    onThemeChanged: client.themeListeners.add,

    getLocale: async () => client.locale,
    getLocaleSync: () => client.locale,
    getResolvedLocale: () => client.locale.resolved,

    setLocale(preference) {
      writeLocalePreference(client._accountStorageKey(LOCALE_PREFERENCE_KEY), preference)
      return changeLocale(preference)
    },

    onLocaleChanged: client.localeListeners.add,

    _loadTheme() {
      const preference = readThemePreference(client._accountStorageKey(THEME_PREFERENCE_KEY))
      const palette = readColorPalette(client._accountStorageKey(COLOR_PALETTE_KEY))
      changeTheme({ preference, palette, resolved: resolveTheme(preference) })
      syncThemeAutoListeners()
    },

    _loadLocale() {
      changeLocale(readLocalePreference(client._accountStorageKey(LOCALE_PREFERENCE_KEY)))
    },

    _syncThemeAutoListeners: syncThemeAutoListeners,
    _refreshAutoTheme: refreshAutoTheme,

    _refreshAutoLocale() {
      const { preference, resolved } = client.locale
      if (preference === 'auto' && detectSystemLocale() !== resolved) changeLocale('auto')
    },

    _cloudLocale: () => client.locale.resolved,
  }
}
