import type { ChatNotifySessionUpdate } from '@/api/chat/notify-messages'
import {
  buildReminderNotice,
  onReminderNotificationTap,
  ReminderDeduper,
  scheduleReminderNotification,
} from '@/api/orbels/reminder-notifications'
import { Listeners, type Unsubscribe } from '@/foundation/state/listeners'
import type { Appearance } from '../settings/appearance'

export interface ReminderOpenRequest {
  homeSessionId: string
}

/** What an orbel reminds the user of, as notifications of the phone. */
export class Reminders {
  private pending: string | null = null
  private readonly shown = new ReminderDeduper()
  private readonly listeners = new Listeners<ReminderOpenRequest>()

  constructor(private readonly appearance: Pick<Appearance, 'locale'>) {
    onReminderNotificationTap((homeSessionId) => this.open(homeSessionId))
  }

  /** A reminder that was tapped before anybody listened goes to the first listener, at once. */
  readonly onReminderOpen = (listener: (request: ReminderOpenRequest) => void): Unsubscribe => {
    const unsubscribe = this.listeners.add(listener)
    const homeSessionId = this.pending
    this.pending = null
    if (homeSessionId) listener({ homeSessionId })
    return unsubscribe
  }

  open(homeSessionId: string): void {
    if (this.listeners.count > 0) this.listeners.notify({ homeSessionId })
    else this.pending = homeSessionId
  }

  /** Does nothing for news that remind of nothing, or were shown before. */
  show(update: ChatNotifySessionUpdate): void {
    const notice = buildReminderNotice(update, this.appearance.locale())
    if (notice && this.shown.claim(notice.key)) void scheduleReminderNotification(notice)
  }
}
