export type LocalePreference = 'auto' | 'en' | 'zh'
export type Locale = 'en' | 'zh'

export interface LocaleState {
  preference: LocalePreference
  resolved: Locale
}
