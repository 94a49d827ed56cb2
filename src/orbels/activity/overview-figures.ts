import type { Locale } from '@/foundation/i18n/locale'
import { dateTimeFormatFor } from '@/foundation/time/intl-formats'

const MINUTE_MS = 60_000

const UNITS = {
  en: { minute: 'm', hour: 'h', day: 'd' },
  zh: { minute: ' 分钟', hour: ' 小时', day: ' 天' },
}

/** How long something has been there, in its greatest unit. */
export function formatSessionAge(ageMs: number, locale: Locale): string {
  const minutes = Math.floor(Math.max(0, ageMs) / MINUTE_MS)
  const hours = Math.floor(minutes / 60)
  const { minute, hour, day } = UNITS[locale]
  if (minutes < 1) return locale === 'zh' ? '不到 1 分钟' : '<1m'
  if (hours < 1) return minutes + minute
  return hours < 24 ? hours + hour : Math.floor(hours / 24) + day
}

/** Credits to three digits. */
export function formatCreditAmount(credits: number): string {
  if (credits >= 1000) return `${(credits / 1000).toFixed(1)}k`
  return credits.toFixed(credits >= 100 ? 0 : credits >= 10 ? 1 : 2)
}

/** The day, with its year unless that is the current one. */
export function formatKnownSince(time: string, locale: Locale, now = new Date()): string {
  const date = new Date(time)
  if (Number.isNaN(date.getTime())) return '—'
  const year = date.getFullYear() === now.getFullYear() ? undefined : 'numeric'
  return dateTimeFormatFor(locale, { year, month: 'short', day: 'numeric' }).format(date)
}
