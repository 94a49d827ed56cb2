import type { ChatNotifySessionUpdate } from '@/api/chat/chat-notify-messages'
import {
  buildReminderNotice,
  scheduleReminderNotification,
} from '@/api/orbels/reminder-notifications'
import type { Unsubscribe } from '@/foundation/state/listeners'
import type { MobileClient } from '../mobile-client'

export interface ReminderOpenRequest {
  homeSessionId: string
}

/** What an orbel reminds the user of, as notifications of the phone. */
export interface ReminderMembers {
  /** A reminder that was tapped before anybody listened goes to the first listener, at once. */
  onReminderOpen(listener: (request: ReminderOpenRequest) => void): Unsubscribe
  _openReminder(homeSessionId: string): void
  /** Does nothing for news that remind of nothing, or were shown before. */
  _showReminder(update: ChatNotifySessionUpdate): void
}

export function reminderMembers(
  client: Pick<
    MobileClient,
    'getResolvedLocale' | '_pendingReminderOpen' | '_reminderDeduper' | '_reminderOpenListeners'
  >,
): ReminderMembers {
  return {
    onReminderOpen(listener) {
      const unsubscribe = client._reminderOpenListeners.add(listener)
      const homeSessionId = client._pendingReminderOpen
      client._pendingReminderOpen = null
      if (homeSessionId) listener({ homeSessionId })
      return unsubscribe
    },

    _openReminder(homeSessionId) {
      if (client._reminderOpenListeners.count > 0) {
        client._reminderOpenListeners.notify({ homeSessionId })
      } else {
        client._pendingReminderOpen = homeSessionId
      }
    },

    _showReminder(update) {
      const notice = buildReminderNotice(update, client.getResolvedLocale())
      if (notice && client._reminderDeduper.claim(notice.key)) {
        void scheduleReminderNotification(notice)
      }
    },
  }
}
