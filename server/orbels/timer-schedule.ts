import { Cron } from 'croner'
import type { TimerSchedule } from '@/api/orbels/cloud-timers'

const MINUTE_MS = 60_000
/** Such as "2026-10-06 09:00": what the user's clocks show, not the server's. */
const WITHOUT_ZONE = /^\d{4}-\d\d-\d\d[T ]\d\d:\d\d(?::\d\d(?:\.\d+)?)?$/

/** When a timer runs next after the given time; undefined when it never will. */
export function nextRunOf(
  schedule: TimerSchedule,
  after: Date,
  timezone: string,
): Date | undefined {
  const { type, runAt = '', timeOfDay = '09:00', everyMinutes = 0 } = schedule
  const next = (time: string) => new Cron(time, { timezone }).nextRun(after) ?? undefined
  if (type === 'once') {
    const isWithoutZone = WITHOUT_ZONE.test(runAt)
    const time = new Date(isWithoutZone ? `${runAt}Z` : runAt)
    if (Number.isNaN(time.getTime())) return undefined
    if (isWithoutZone) return next(time.toISOString().slice(0, 19))
    return time > after ? time : undefined
  }
  if (type === 'interval') {
    return new Date(after.getTime() + Math.max(1, everyMinutes) * MINUTE_MS)
  }
  const [hour, minute] = timeOfDay.split(':').map(Number)
  const days = {
    daily: '* * *',
    weekly: `* * ${schedule.dayOfWeek ?? 1}`,
    monthly: `${schedule.dayOfMonth ?? 1} * *`,
  }
  return next(`${minute} ${hour} ${days[type]}`)
}
