import type { Locale } from '../i18n/locale'
import { ACCOUNT_TEXTS } from './account-texts'
import { CHAT_TEXTS } from './chat-texts'
import { COMMON_TEXTS } from './common-texts'
import { DESKTOP_TEXTS } from './desktop-texts'
import { JOB_TEXTS } from './job-texts'
import { MEMORY_CARD_TEXTS } from './memory-card-texts'
import { MESSENGER_TEXTS } from './messenger-texts'
import { MOBILE_TEXTS } from './mobile-texts'
import { ORBEL_TEXTS } from './orbel-texts'
import { PACK_TEXTS } from './pack-texts'
import { PAPERCLIP_TEXTS } from './paperclip-texts'
import { REQUEST_TEXTS } from './request-texts'
import { SECRETS_TEXTS } from './secrets-texts'
import { SETTINGS_TEXTS } from './settings-texts'
import { VAULT_TEXTS } from './vault-texts'

const TEXTS = {
  ...COMMON_TEXTS,
  ...MOBILE_TEXTS,
  ...CHAT_TEXTS,
  ...PACK_TEXTS,
  ...REQUEST_TEXTS,
  ...SECRETS_TEXTS,
  ...SETTINGS_TEXTS,
  ...ACCOUNT_TEXTS,
  ...VAULT_TEXTS,
  ...ORBEL_TEXTS,
  ...MEMORY_CARD_TEXTS,
  ...JOB_TEXTS,
  ...DESKTOP_TEXTS,
  ...MESSENGER_TEXTS,
  ...PAPERCLIP_TEXTS,
}

export type TextKey = keyof typeof TEXTS
type TextDictionary = Readonly<Record<TextKey, string>>

function dictionaryOf(language: 0 | 1): TextDictionary {
  const entries = Object.entries(TEXTS).map(([key, texts]) => [key, texts[language]])
  return Object.fromEntries(entries) as TextDictionary
}

export const EN_STRINGS = dictionaryOf(0)
export const ZH_STRINGS = dictionaryOf(1)
export const STRINGS_BY_LOCALE: Readonly<Record<Locale, TextDictionary>> = {
  en: EN_STRINGS,
  zh: ZH_STRINGS,
}
