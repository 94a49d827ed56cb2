import { useMemo } from 'react'
import { useI18n } from '../i18n/I18nProvider'
import {
  type ClockOptions,
  formatClock,
  formatDate,
  formatDateTime,
  formatRelativeTime,
  formatSmartTime,
  type TimeValue,
} from './time-format'

/** The time formats in the user's language. */
export function useTimeFormat() {
  const locale = useI18n().locale.resolved
  return useMemo(
    () => ({
      locale,
      relative: (value: TimeValue, now?: number) => formatRelativeTime(value, locale, now),
      smart: (value: TimeValue, now?: number) => formatSmartTime(value, locale, now),
      dateTime: (value: TimeValue, options?: ClockOptions) =>
        formatDateTime(value, locale, options),
      clock: (value: TimeValue, options?: ClockOptions) => formatClock(value, locale, options),
      date: (value: TimeValue) => formatDate(value, locale),
    }),
    [locale],
  )
}
