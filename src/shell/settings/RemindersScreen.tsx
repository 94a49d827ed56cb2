/*
 * Shows the reminders panel, asks for notification permission once on mounting, and turns a chosen
 * reminder into a navigation event.
 */
import { useEffect } from 'react'
import type { TimerListEntry } from '@/api/orbels/cloud-timers'
import { ensureNotificationPermission } from '@/api/orbels/reminder-notifications'
import { RemindersPanel } from '@/orbels/reminders/RemindersPanel'
import { OPEN_CLOUD_HOME_EVENT } from '../navigation/open-cloud-home'

export function RemindersScreen() {
  // Whoever looks at their reminders will understand the question.
  useEffect(() => void ensureNotificationPermission(), [])
  return <RemindersPanel onOpenChat={openHomeOf} />
}

/**
 * Only the two ids are taken from the entry; they go out as a document event, so this screen needs
 * no navigation callback.
 */
function openHomeOf({ orbel: { id, homeSessionId } }: TimerListEntry) {
  const detail = { homeSessionId, orbelId: id }
  document.dispatchEvent(new CustomEvent(OPEN_CLOUD_HOME_EVENT, { detail }))
}
