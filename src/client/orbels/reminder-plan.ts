import type { TimerListEntry } from '@/api/orbels/cloud-timers'
import {
  ensureNotificationPermission,
  reminderNotificationId,
} from '@/api/orbels/reminder-notifications'
import { takeTurns } from '@/foundation/async/take-turns'
import type { ChatStreamEvent } from '@/foundation/records/chat-records'
import { getHost, type NotificationTime, type PlannedNotification } from '@/platform/host'
import { IS_ANDROID } from '@/platform/platform-name'

/** An iPhone keeps 64 notifications of an app for later, and drops the others. */
const MAX_PLANNED = 60

/**
 * While the app isn't on screen, it doesn't hear of reminders that fall due. So the phone knows them
 * beforehand, and shows them by itself.
 */
export class ReminderPlan {
  private coming: PlannedNotification[] = []
  private known: string | undefined
  private isAway = false
  private readonly inTurn = takeTurns(1)

  constructor() {
    // Android would show them over the open app, too, beside what the server tells it.
    if (IS_ANDROID) {
      getHost().app.onActiveChange((isActive) => {
        this.isAway = !isActive
        void this.tellPhone()
      })
    }
  }

  async follow(timers: TimerListEntry[], locale: 'en' | 'zh'): Promise<void> {
    const title = locale === 'zh' ? '提醒' : 'Reminder'
    const plans = timers
      .toSorted((a, b) => (a.nextRunAt ?? '').localeCompare(b.nextRunAt ?? ''))
      .map((timer) => notificationsOf(timer, title))
    // The next time of each reminder goes before what follows after it, and the soonest before the others.
    const inOrder = Array.from({ length: MAX_PLANNED }, (_, run) => plans.map((plan) => plan[run]))
    this.coming = inOrder.flat().filter((planned) => planned !== undefined)
    if (this.coming.length > 0 && !(await this.isAllowed())) this.coming = []
    await this.tellPhone()
  }

  /** Android would put the question over whatever the user has turned to. */
  private isAllowed(): Promise<boolean> {
    if (!this.isAway) return ensureNotificationPermission()
    return getHost()
      .notifications.isAllowed()
      .catch(() => false)
  }

  /** Two lists at once would leave the phone with reminders of both. */
  private tellPhone(): Promise<void> {
    return this.inTurn(async () => {
      const planned = IS_ANDROID && !this.isAway ? [] : this.coming.filter(isToCome)
      const list = JSON.stringify(planned)
      if (list === this.known) return
      this.known = list
      await getHost()
        .notifications.plan(planned.slice(0, MAX_PLANNED))
        .catch(() => {
          this.known = undefined
        })
    })
  }
}

/** Whether an agent has just set a reminder, or taken one back. */
export function changesReminders(event: ChatStreamEvent): boolean {
  const tools = event.type === 'tool-complete' ? [event.tool] : []
  // Agents on this device tell of all their tools at once, and again with each piece of the next call.
  if (event.type === 'delta') tools.push(...(event.toolExecutions ?? []))
  const haveEnded = tools.every(({ status }) => status !== 'running')
  return (
    haveEnded &&
    tools.some(({ toolName, status }) => toolName.startsWith('reminder.') && status === 'success')
  )
}

/** A phone would show at once what it should have shown before. */
const isToCome = ({ time }: PlannedNotification) => 'on' in time || time.at.getTime() > Date.now()

function notificationsOf(timer: TimerListEntry, title: string): PlannedNotification[] {
  const { id, name, enabled, orbel, nextRunAt } = timer
  if (!enabled || !orbel.timersEnabled || !nextRunAt) return []
  const extra = { homeSessionId: orbel.homeSessionId }
  return timesOf(timer, new Date(nextRunAt)).map((time, run) => {
    const key = run === 0 ? id : `${id}:${run}`
    return { id: reminderNotificationId(key), title, body: name, extra, time }
  })
}

/** Whoever doesn't open the app for days is reminded on each of them all the same. */
function timesOf({ schedule }: TimerListEntry, next: Date): NotificationTime[] {
  const { type, everyMinutes, dayOfMonth = 1 } = schedule
  const on = { hour: next.getHours(), minute: next.getMinutes() }
  const [weekday, day] = [next.getDay() + 1, next.getDate()]
  switch (type) {
    case 'daily':
      return repeated(next, (run) => daysAfter(next, run), { on })
    case 'weekly':
      return repeated(next, (run) => daysAfter(next, run * 7), { on: { ...on, weekday } })
    case 'monthly':
      // Not each month has the last days.
      return dayOfMonth > 28
        ? repeated(next, (run) => monthsAfter(next, run, dayOfMonth))
        : repeated(next, (run) => monthsAfter(next, run, day), { on: { ...on, day } })
    case 'interval':
      return Array.from({ length: everyMinutes ? MAX_PLANNED : 1 }, (_, run) => ({
        at: new Date(next.getTime() + run * (everyMinutes ?? 0) * 60_000),
      }))
    default:
      return [{ at: next }]
  }
}

/** A phone that repeats by itself begins today. So it gets one by one what is paused until later. */
function repeated(
  next: Date,
  timeOf: (run: number) => Date,
  byItself?: NotificationTime,
): NotificationTime[] {
  if (byItself && timeOf(-1).getTime() <= Date.now()) return [byItself]
  const later = Array.from({ length: 11 }, (_, run) => timeOf(run + 1))
  return [next, ...later].map((at) => ({ at }))
}

function daysAfter(time: Date, days: number): Date {
  const later = new Date(time)
  later.setDate(time.getDate() + days)
  return later
}

/** On that day of the month, or on the last one of a shorter month. */
function monthsAfter(time: Date, months: number, day: number): Date {
  const later = new Date(time)
  later.setMonth(time.getMonth() + months + 1, 0)
  later.setDate(Math.min(day, later.getDate()))
  return later
}
