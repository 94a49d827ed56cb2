import { afterEach, expect, test, vi } from 'vitest'
import {
  formatClock,
  formatDate,
  formatDateTime,
  formatRelativeTime,
  formatSmartTime,
} from './time-format'

afterEach(() => vi.unstubAllEnvs())

/** Local time, in May 2026 unless told otherwise. */
const at = (day: number, hour = 12, minute = 0, year = 2026, month = 4) =>
  new Date(year, month, day, hour, minute).getTime()

test.each([
  ['59 seconds ago', at(20) - 59_000, at(20), 'Just now', '刚刚'],
  ['in 10 minutes, by a clock that runs ahead', at(20, 12, 10), at(20), 'Just now', '刚刚'],
  ['50 minutes ago, before midnight', at(19, 23, 40), at(20, 0, 30), '50m ago', '50分钟前'],
  ['61 minutes ago, before midnight', at(19, 23, 29), at(20, 0, 30), 'Yesterday', '昨天'],
  ['almost 3 hours ago', at(20, 9, 1), at(20), '2h ago', '2小时前'],
  ['three days ago', at(17), at(20), 'Sun', '周日'],
  ['a week ago', at(13), at(20), 'May 13', '5月13日'],
  ['in another year', at(31, 12, 0, 2025, 11), at(20), 'Dec 31, 2025', '2025年12月31日'],
])('relative: %s', (_case, time, now, english, chinese) => {
  expect(formatRelativeTime(time, 'en', now)).toBe(english)
  expect(formatRelativeTime(time, 'zh', now)).toBe(chinese)
})

test('dates and clocks show no more than is needed', () => {
  const now = at(20)
  expect(formatClock(at(20, 0, 5), 'en')).toBe('00:05')
  expect(formatClock(at(20, 9, 5) + 7000, 'zh', { seconds: true })).toBe('09:05:07')
  expect(formatSmartTime(at(20, 0, 5), 'en', now)).toBe('00:05')
  expect(formatSmartTime(at(19, 23, 5), 'en', now)).toBe('May 19, 23:05')
  expect(formatDateTime(at(19, 23, 5, 2025), 'en', {}, now)).toBe('May 19, 2025, 23:05')
  expect(formatDate(new Date(at(19)).toISOString(), 'zh')).toBe('2026年5月19日')
})

test('a user who travels reads the time of where they are', () => {
  const clockIn = (zone: string) => {
    vi.stubEnv('TZ', zone)
    return formatClock('2026-05-20T12:00:00Z', 'en')
  }
  // In winter, the clocks of both show the same.
  expect(['Europe/Berlin', 'Africa/Lagos', 'Europe/Berlin'].map(clockIn)).toEqual([
    '14:00',
    '13:00',
    '14:00',
  ])
})

test.each([undefined, null, '', 'soon'])('no time in %j', (value) => {
  const formats = [formatRelativeTime, formatSmartTime, formatDateTime, formatClock, formatDate]
  expect(formats.map((format) => format(value, 'en'))).toEqual(Array(5).fill('—'))
})
