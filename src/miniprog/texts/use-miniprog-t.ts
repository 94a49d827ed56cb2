import { useMemo } from 'react'
import { fillPlaceholders, type TextVariables } from '@/foundation/i18n/fill-placeholders'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { Locale } from '@/foundation/i18n/locale'
import { isTextKey, translate } from '@/foundation/i18n/translate'
import type { TextKey } from '@/foundation/strings'
import { GENERAL_TEXTS } from './general-texts'
import { MARKET_TEXTS } from './market-texts'
import { RUNNER_TEXTS } from './runner-texts'
import { SETTINGS_TEXTS } from './settings-texts'

const TEXTS = { ...GENERAL_TEXTS, ...RUNNER_TEXTS, ...SETTINGS_TEXTS, ...MARKET_TEXTS }

export type MiniprogTextKey = keyof typeof TEXTS

/**
 * Also takes keys of the app's own texts, and keys formed from the service's words: one without a
 * text is shown as it is.
 */
export type MiniprogTranslate = (
  key: MiniprogTextKey | TextKey | `miniprog.${string}`,
  variables?: TextVariables,
) => string

export function translateMiniprog(locale: Locale): MiniprogTranslate {
  return (key, variables = {}) => {
    if (isTextKey(key)) return translate(locale, key, variables)
    const texts = Object.hasOwn(TEXTS, key) ? TEXTS[key as MiniprogTextKey] : undefined
    return fillPlaceholders(texts?.[locale === 'zh' ? 1 : 0] ?? key, variables)
  }
}

/** The texts of the mini-program screens; the same function until the language changes. */
export function useMiniprogT(): MiniprogTranslate {
  const locale = useI18n().locale.resolved
  return useMemo(() => translateMiniprog(locale), [locale])
}

/** Where a program runs, in words. */
export const miniprogHostLabel = (host: string, t: MiniprogTranslate): string =>
  host === 'web' || host === 'desktop' ? t(`miniprog.cap.host.${host}`) : host
