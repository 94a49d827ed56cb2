import type { TimerListEntry, TimerSchedule } from '@/api/orbels/cloud-timers'
import { isTextKey, type Translate } from '@/foundation/i18n/translate'

const USUAL_TIME = '09:00'
const MONDAY = 1

/** When a timer runs, in one line. */
export function formatTimerSchedule(schedule: TimerSchedule, t: Translate): string {
  const { type, runAt, timeOfDay, dayOfWeek = MONDAY, dayOfMonth = 1, everyMinutes = 0 } = schedule
  const time = timeOfDay?.trim() || USUAL_TIME
  const weekdayKey = `automation.weekday.${dayOfWeek}`
  switch (type) {
    case 'once':
      return t('timers.schedule.once', { when: runAt?.trim() || '—' })
    case 'daily':
      return t('timers.schedule.daily', { time })
    case 'weekly': {
      const weekday = isTextKey(weekdayKey) ? t(weekdayKey) : dayOfWeek
      return t('timers.schedule.weekly', { weekday, time })
    }
    case 'monthly':
      return t('timers.schedule.monthly', { day: dayOfMonth, time })
    case 'interval':
      return t('timers.schedule.interval', { minutes: everyMinutes })
    default:
      return t('timers.schedule.unknown')
  }
}

/** The same with the zone that the clock times belong to. */
export function describeTimerSchedule(
  { schedule, timezone }: Pick<TimerListEntry, 'schedule' | 'timezone'>,
  t: Translate,
): string {
  const zone = schedule.type === 'interval' ? '' : timezone?.trim()
  return [formatTimerSchedule(schedule, t), zone].filter(Boolean).join(' · ')
}
