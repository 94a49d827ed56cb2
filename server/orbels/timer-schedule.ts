import { Cron } from 'croner'
import type { TimerSchedule } from '@/api/orbels/cloud-timers'

const MINUTE_MS = 60_000
/** Such as "2026-10-06 09:00": what the user's clocks show, not the server's. */
const WITHOUT_ZONE = /^\d{4}-\d\d-\d\d[T ]\d\d:\d\d(?::\d\d(?:\.\d+)?)?$/

/** Months that are too short for the day have their last one instead. */
function inEachMonth(day: number): string[] {
  if (day > 30) return ['L * *']
  return day > 28 ? [`${day} * *`, 'L 2 *'] : [`${day} * *`]
}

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
    return everyMinutes >= 1 ? new Date(after.getTime() + everyMinutes * MINUTE_MS) : undefined
  }
  const [hour, minute] = timeOfDay.split(':').map(Number)
  const days = {
    daily: ['* * *'],
    weekly: [`* * ${schedule.dayOfWeek ?? 1}`],
    monthly: inEachMonth(schedule.dayOfMonth ?? 1),
  }
  const runs = days[type].flatMap((day) => next(`${minute} ${hour} ${day}`) ?? [])
  return runs.sort((a, b) => a.getTime() - b.getTime())[0]
}
