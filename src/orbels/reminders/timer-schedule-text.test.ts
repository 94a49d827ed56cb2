import { expect, test } from 'vitest'
import type { TimerSchedule } from '@/api/orbels/cloud-timers'
import { translate } from '@/foundation/i18n/translate'
import { describeTimerSchedule } from './timer-schedule-text'

test.each<[TimerSchedule, string]>([
  [{ type: 'once', runAt: ' 2026-10-06 09:00 ' }, 'Once · 2026-10-06 09:00 · Asia/Shanghai'],
  [{ type: 'daily' }, 'Every day at 09:00 · Asia/Shanghai'],
  [{ type: 'weekly', timeOfDay: '08:30' }, 'Every Monday at 08:30 · Asia/Shanghai'],
  [{ type: 'weekly', dayOfWeek: 0 }, 'Every Sunday at 09:00 · Asia/Shanghai'],
  [{ type: 'weekly', dayOfWeek: 9 }, 'Every 9 at 09:00 · Asia/Shanghai'],
  [{ type: 'monthly', dayOfMonth: 3 }, 'Every month on day 3 at 09:00 · Asia/Shanghai'],
  [{ type: 'interval', everyMinutes: 15 }, 'Every 15 minutes'],
])('%j', (schedule, text) => {
  const t = translate.bind(null, 'en')
  expect(describeTimerSchedule({ schedule, timezone: 'Asia/Shanghai' }, t)).toBe(text)
})
