import type { Locale } from '../i18n/locale'

const LANGUAGE_TAGS: Record<Locale, string> = { en: 'en-US', zh: 'zh-CN' }

/** Tells time zones apart: those that show the same time in winter may differ in summer. */
const localOffsets = () => [0, 6].map((month) => new Date(2026, month).getTimezoneOffset()).join()

/**
 * Making a formatter is slow, and lists format a time for each row: every one is made once. It keeps the
 * time zone in which it was made, so a user who travels needs others.
 */
function madeOnce<T>(make: (locale: Locale, options: Intl.DateTimeFormatOptions) => T) {
  const made = new Map<string, T>()
  return (locale: Locale, options: Intl.DateTimeFormatOptions = {}): T => {
    const key = locale + localOffsets() + JSON.stringify(options)
    const formatter = made.get(key) ?? make(locale, options)
    made.set(key, formatter)
    return formatter
  }
}

export const dateTimeFormatFor = madeOnce(
  (locale, options) => new Intl.DateTimeFormat(LANGUAGE_TAGS[locale], options),
)

export const relativeTimeFormatFor = madeOnce(
  (locale) =>
    new Intl.RelativeTimeFormat(LANGUAGE_TAGS[locale], { numeric: 'auto', style: 'narrow' }),
)
