import { cutText } from '@/foundation/values/cut-text'
import { getHost } from '@/platform/host'
import type { ChatNotifySessionUpdate } from '../chat/notify-messages'

const MAX_BODY_LENGTH = 160

/** A timer that has just run, as the user is told of it. */
export interface ReminderNotice {
  /** The same for every report of one run. */
  key: string
  /** The orbel's home chat. */
  sessionId: string
  title: string
  body: string
}

/** Null for updates that no timer caused, and for runs that said nothing. */
export function buildReminderNotice(
  update: ChatNotifySessionUpdate,
  locale: 'en' | 'zh',
): ReminderNotice | null {
  const { reason, sessionId, preview, revision } = update
  const text = preview?.text.replace(/\s+/g, ' ').trim()
  if (reason !== 'timer-fire' || !sessionId || !text) return null
  return {
    key: preview?.messageId || `${sessionId}:${revision}`,
    sessionId,
    title: locale === 'zh' ? '提醒' : 'Reminder',
    body: text.length > MAX_BODY_LENGTH ? `${cutText(text, MAX_BODY_LENGTH - 1)}…` : text,
  }
}

/** The server may report one run several times; only the first report counts. */
export class ReminderDeduper {
  private readonly claimed = new Set<string>()

  constructor(private readonly limit = 500) {}

  /** Whether nobody claimed the key before. Old keys are forgotten past the limit. */
  claim(key: string): boolean {
    if (this.claimed.has(key)) return false
    this.claimed.add(key)
    const [oldest = key] = this.claimed
    if (this.claimed.size > this.limit) this.claimed.delete(oldest)
    return true
  }
}

/** A reminder that can't be shown is not worth an error: it stands in the chat too. */
export async function scheduleReminderNotification(notice: ReminderNotice): Promise<void> {
  const { key, title, body, sessionId } = notice
  if (!(await ensureNotificationPermission())) return
  const notification = {
    id: reminderNotificationId(key),
    title,
    body,
    extra: { homeSessionId: sessionId },
  }
  await getHost()
    .notifications.show(notification)
    .catch(() => {})
}

/** Asks the user when that was never settled. Always false in a browser. */
export async function ensureNotificationPermission(): Promise<boolean> {
  const { notifications } = getHost()
  try {
    return (await notifications.isAllowed()) || (await notifications.askPermission())
  } catch {
    return false
  }
}

/** Tells which home chat to open. */
export function onReminderNotificationTap(open: (homeSessionId: string) => void): () => void {
  return getHost().notifications.onTap(({ homeSessionId }) => {
    if (typeof homeSessionId === 'string' && homeSessionId) open(homeSessionId)
  })
}

/** Phones number their notifications from 1 to 2³¹ − 1: a hash of the key within these bounds. */
export function reminderNotificationId(key: string): number {
  let hash = 5381
  for (let i = 0; i < key.length; i++) hash = (Math.imul(hash, 33) + key.charCodeAt(i)) | 0
  return hash & 0x7fffffff || 1
}
