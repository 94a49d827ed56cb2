import type { Locale } from '../i18n/locale'
import { ACCOUNT_TEXTS } from './account-texts'
import { COMMON_TEXTS } from './common-texts'
import { MOBILE_TEXTS } from './mobile-texts'
import type { SCREEN_TEXTS } from './screen-texts'
import type { TextTable } from './text-table'

const START_TEXTS = { ...COMMON_TEXTS, ...MOBILE_TEXTS, ...ACCOUNT_TEXTS }

export type TextKey = keyof typeof START_TEXTS | keyof typeof SCREEN_TEXTS
type TextDictionary = Record<TextKey, string>

export const EN_STRINGS = {} as TextDictionary
export const ZH_STRINGS = {} as TextDictionary
/** What takes the place of the English text when the thing counted is one. */
export const EN_ONE_STRINGS: Partial<TextDictionary> = {}
export const STRINGS_BY_LOCALE: Readonly<Record<Locale, TextDictionary>> = {
  en: EN_STRINGS,
  zh: ZH_STRINGS,
}

/** Texts that come with the screens which speak them. */
export function addTexts(table: TextTable): void {
  for (const [key, [english, chinese, englishOne]] of Object.entries(table)) {
    EN_STRINGS[key as TextKey] = english
    ZH_STRINGS[key as TextKey] = chinese
    if (englishOne) EN_ONE_STRINGS[key as TextKey] = englishOne
  }
}

addTexts(START_TEXTS)
