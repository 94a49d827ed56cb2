import { isLocalePreference, type LocalePreference } from '@/foundation/i18n/locale'
import { readLocalJson, writeLocal } from '@/foundation/state/local-store'
import { DEFAULT_COLOR_PALETTE, isColorPalette } from '@/foundation/theme/palette'
import {
  type ColorPalette,
  isThemePreference,
  type ThemePreference,
} from '@/foundation/theme/theme'
import { asPlainObject } from '@/foundation/values/json-values'

/** Base keys; each profile has its own copy of them. */
export const THEME_PREFERENCE_KEY = 'orbel_theme_preference'
export const COLOR_PALETTE_KEY = 'orbel_color_palette'
export const LOCALE_PREFERENCE_KEY = 'orbel_locale_preference'

const read = (key: string, field: string) => asPlainObject(readLocalJson(key))?.[field]

function write(key: string, field: string, value: string): void {
  writeLocal(key, JSON.stringify({ [field]: value, updatedAt: new Date().toISOString() }))
}

export function readThemePreference(key: string): ThemePreference {
  const value = read(key, 'preference')
  return isThemePreference(value) ? value : 'auto'
}

export const writeThemePreference = (key: string, preference: ThemePreference) =>
  write(key, 'preference', preference)

export function readColorPalette(key: string): ColorPalette {
  const value = read(key, 'palette')
  return isColorPalette(value) ? value : DEFAULT_COLOR_PALETTE
}

export const writeColorPalette = (key: string, palette: ColorPalette) =>
  write(key, 'palette', palette)

export function readLocalePreference(key: string): LocalePreference {
  const value = read(key, 'preference')
  return isLocalePreference(value) ? value : 'auto'
}

export const writeLocalePreference = (key: string, preference: LocalePreference) =>
  write(key, 'preference', preference)
