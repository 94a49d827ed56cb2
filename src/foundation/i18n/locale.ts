export type LocalePreference = 'auto' | 'en' | 'zh'
export type Locale = 'en' | 'zh'

export interface LocaleState {
  preference: LocalePreference
  resolved: Locale
}

export function isLocalePreference(value: unknown): value is LocalePreference {
  return value === 'auto' || value === 'en' || value === 'zh'
}
