import type { Locale } from '../i18n/locale'
import { dateTimeFormatFor, relativeTimeFormatFor } from './intl-formats'

/** A date, milliseconds, or a text of the server such as 2026-05-01T09:30:00Z. */
export type TimeValue = Date | number | string | null | undefined

export interface ClockOptions {
  seconds?: boolean
}

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS
const DAY_MS = 24 * HOUR_MS

const MISSING = '—'
const JUST_NOW_LABELS: Record<Locale, string> = { en: 'Just now', zh: '刚刚' }

const DAY_AND_MONTH = { month: 'short', day: 'numeric' } as const
const FULL_DATE = { year: 'numeric', ...DAY_AND_MONTH } as const
const CLOCK_FORMAT_OPTIONS = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const

function toValidDate(value: TimeValue): Date | null {
  if (value === null || value === undefined || value === '') return null
  const date = new Date(value)
  return Number.isNaN(date.getTime()) ? null : date
}

const startOfDayMs = (date: Date): number => new Date(date).setHours(0, 0, 0, 0)

/** Whole calendar days; rounded, for a day may have 23 or 25 hours. */
const daysBetween = (earlier: Date, later: Date): number =>
  Math.round((startOfDayMs(later) - startOfDayMs(earlier)) / DAY_MS)

const capitalized = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1)

/** For lists: minutes or hours ago, yesterday, a weekday, a date. */
export function formatRelativeTime(value: TimeValue, locale: Locale, now = Date.now()): string {
  const date = toValidDate(value)
  if (!date) return MISSING
  const elapsed = Math.max(0, now - date.getTime())
  if (elapsed < MINUTE_MS) return JUST_NOW_LABELS[locale]

  const relative = relativeTimeFormatFor(locale)
  if (elapsed < HOUR_MS) return relative.format(-Math.floor(elapsed / MINUTE_MS), 'minute')

  const today = new Date(now)
  const days = daysBetween(date, today)
  if (days === 0) return relative.format(-Math.floor(elapsed / HOUR_MS), 'hour')
  if (days === 1) return capitalized(relative.format(-1, 'day'))
  if (days < 7) return dateTimeFormatFor(locale, { weekday: 'short' }).format(date)
  const sameYear = date.getFullYear() === today.getFullYear()
  return dateTimeFormatFor(locale, sameYear ? DAY_AND_MONTH : FULL_DATE).format(date)
}

const clockOptions = ({ seconds }: ClockOptions): Intl.DateTimeFormatOptions =>
  seconds ? { ...CLOCK_FORMAT_OPTIONS, second: '2-digit' } : CLOCK_FORMAT_OPTIONS

/** Date and time of day, with the year only when it is another one. */
export function formatDateTime(
  value: TimeValue,
  locale: Locale,
  options: ClockOptions = {},
  now = Date.now(),
): string {
  const date = toValidDate(value)
  if (!date) return MISSING
  const sameYear = date.getFullYear() === new Date(now).getFullYear()
  const day = sameYear ? DAY_AND_MONTH : FULL_DATE
  return dateTimeFormatFor(locale, { ...day, ...clockOptions(options) }).format(date)
}

export function formatClock(value: TimeValue, locale: Locale, options: ClockOptions = {}): string {
  const date = toValidDate(value)
  return date ? dateTimeFormatFor(locale, clockOptions(options)).format(date) : MISSING
}

/** For messages: the clock today, date and time before. */
export function formatSmartTime(value: TimeValue, locale: Locale, now = Date.now()): string {
  const date = toValidDate(value)
  const isToday = date !== null && daysBetween(date, new Date(now)) === 0
  return isToday ? formatClock(date, locale) : formatDateTime(date, locale, {}, now)
}

export function formatDate(value: TimeValue, locale: Locale): string {
  const date = toValidDate(value)
  return date ? dateTimeFormatFor(locale, FULL_DATE).format(date) : MISSING
}
