import { Listeners } from '../state/listeners'
import { writeLocal } from '../state/local-store'
import { paletteCssVariables } from './palette'
import { type ColorPalette, DARK_ACCENT_PALETTES, LIGHT_ACCENT_PALETTES } from './palette-tables'

export type ThemePreference = 'auto' | 'light' | 'dark'
export type ResolvedTheme = 'light' | 'dark'

export interface ThemeState {
  preference: ThemePreference
  resolved: ResolvedTheme
  palette: ColorPalette
}

export function isThemePreference(value: unknown): value is ThemePreference {
  return value === 'auto' || value === 'light' || value === 'dark'
}

/** What the system says, or undefined where it has no opinion. */
export function systemPrefersDark(): boolean | undefined {
  try {
    const { matches } = window.matchMedia('(prefers-color-scheme: dark)')
    return typeof matches === 'boolean' ? matches : undefined
  } catch {
    return undefined
  }
}

function isNightHour(time: Date): boolean {
  const hour = time.getHours()
  return hour >= 19 || hour < 7
}

/** Without an answer of the system, `auto` goes by the clock: dark from 19:00 to 07:00. */
export function themeForPreference(
  preference: ThemePreference,
  systemIsDark?: boolean,
  now = new Date(),
): ResolvedTheme {
  if (preference !== 'auto') return preference
  return (systemIsDark ?? isNightHour(now)) ? 'dark' : 'light'
}

const themeListeners = new Listeners<ResolvedTheme>()

/** For what draws its own colours, such as the note editor. Returns the way to stop listening. */
export const onResolvedThemeChange = themeListeners.add

export function currentResolvedTheme(): ResolvedTheme {
  return document.documentElement.dataset.theme === 'light' ? 'light' : 'dark'
}

export function applyTheme({ resolved, palette }: ThemeState): void {
  const page = document.documentElement
  const before = currentResolvedTheme()
  const colors = (resolved === 'light' ? LIGHT_ACCENT_PALETTES : DARK_ACCENT_PALETTES)[palette]

  page.dataset.theme = resolved
  page.dataset.palette = palette
  page.style.colorScheme = resolved
  for (const [name, value] of Object.entries(paletteCssVariables(colors))) {
    page.style.setProperty(name, value)
  }
  // The page itself reads it before the app has loaded.
  writeLocal('orbel_last_theme', resolved)
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', colors.mobileBg)

  if (before !== resolved) themeListeners.notify(resolved)
}
