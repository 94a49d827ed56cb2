import type { LocaleState } from './i18n/locale'
import type { ThemeState } from './theme/theme'

/** The part of the client that the foundation itself reads. */
export interface AppearanceClient {
  getLocaleSync(): LocaleState
  setLocale(preference: LocaleState['preference']): LocaleState
  onLocaleChanged(listener: (locale: LocaleState) => void): () => void
  getThemeSync(): ThemeState
  getTheme(): Promise<ThemeState>
  setTheme(preference: ThemeState['preference']): ThemeState
  setColorPalette(palette: ThemeState['palette']): ThemeState
  onThemeChanged(listener: (theme: ThemeState) => void): () => void
}

let current: AppearanceClient | null = null

/** Start-up calls this before the first render. */
export function setClient(client: AppearanceClient): void {
  current = client
}

export function getClient(): AppearanceClient {
  if (!current) throw new Error('The client is not ready: setClient comes before the first render.')
  return current
}
