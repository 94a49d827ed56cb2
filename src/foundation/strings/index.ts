import type { Locale } from '../i18n/locale'
import { ACCOUNT_TEXTS } from './account-texts'
import { COMMON_TEXTS } from './common-texts'
import { addTexts, CHINESE, ENGLISH, ENGLISH_ONE } from './dictionaries'
import { MOBILE_TEXTS } from './mobile-texts'
import type { SCREEN_TEXTS } from './screen-texts'

const START_TEXTS = { ...COMMON_TEXTS, ...MOBILE_TEXTS, ...ACCOUNT_TEXTS }

export type TextKey = keyof typeof START_TEXTS | keyof typeof SCREEN_TEXTS
type TextDictionary = Readonly<Record<TextKey, string>>

addTexts(START_TEXTS)

export const EN_STRINGS = ENGLISH as TextDictionary
export const ZH_STRINGS = CHINESE as TextDictionary
export const EN_ONE_STRINGS = ENGLISH_ONE as Partial<TextDictionary>
export const STRINGS_BY_LOCALE: Readonly<Record<Locale, TextDictionary>> = {
  en: EN_STRINGS,
  zh: ZH_STRINGS,
}
