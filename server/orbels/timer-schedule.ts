import { Cron } from 'croner'
import type { TimerSchedule } from '@/api/orbels/cloud-timers'

const MINUTE_MS = 60_000

/** When a timer runs next after the given time; undefined when it never will. */
export function nextRunOf(
  schedule: TimerSchedule,
  after: Date,
  timezone: string,
): Date | undefined {
  const { type, runAt = '', timeOfDay = '09:00', everyMinutes = 0 } = schedule
  if (type === 'once') {
    const time = new Date(runAt)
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
  return new Cron(`${minute} ${hour} ${days[type]}`, { timezone }).nextRun(after) ?? undefined
}
