import { EN_ONE_STRINGS, EN_STRINGS, STRINGS_BY_LOCALE, type TextKey } from '../strings'
import { fillPlaceholders, type TextVariables } from './fill-placeholders'
import type { Locale } from './locale'

/** The lookup that screens get as `t`, for functions that make texts of their own. */
export type Translate = (key: TextKey, variables?: TextVariables) => string

export function translate(locale: Locale, key: TextKey, variables: TextVariables = {}): string {
  const one = locale === 'en' && isOne(variables) ? EN_ONE_STRINGS[key] : undefined
  return fillPlaceholders(
    one || STRINGS_BY_LOCALE[locale][key] || EN_STRINGS[key] || key,
    variables,
  )
}

const ENGLISH_PLURALS = new Intl.PluralRules('en')

/** The first number among the variables is what the text counts. */
function isOne(variables: TextVariables): boolean {
  const count = Object.values(variables).find((value) => typeof value === 'number')
  return count !== undefined && ENGLISH_PLURALS.select(count) === 'one'
}

/**
 * Tells whether a key formed from data has a text, so that `t` takes it:
 * `isTextKey(key) ? t(key) : value` never shows a bare key.
 */
export function isTextKey(key: string): key is TextKey {
  return Object.hasOwn(EN_STRINGS, key)
}
