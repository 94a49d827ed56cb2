/*
 * Sorts orbels by the activity of their home chats, which it finds by server session id, and falls
 * back on the orbel's own record.
 */
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import type { SessionSummary } from '@/client/chats/session-records'
import {
  compareByPinnedThenActivity,
  laterTimestamp,
  sessionActivityMs,
  toEpochMs,
} from '@/foundation/records/session-times'

interface OpenChatActivity {
  id: string
  lastMessageAt?: string
}

/** The orbel that the user last talked with comes first. */
export function orbelsByActivity(
  orbels: readonly CloudOrbelRecord[],
  sessions: readonly SessionSummary[],
  openChat: OpenChatActivity | null,
): CloudOrbelRecord[] {
  const homes = new Map(
    sessions.flatMap((session) =>
      session.cloudChat && session.serverSessionId ? [[session.serverSessionId, session]] : [],
    ),
  )
  const activityOf = ({ homeSessionId, updatedAt }: CloudOrbelRecord) => {
    const home = homes.get(homeSessionId)
    // A message in the open chat may not have reached the list yet, so the later of both times
    // counts.
    const shownAt = home && home.id === openChat?.id ? openChat.lastMessageAt : undefined
    const lastMessageAt = laterTimestamp(home?.lastMessageAt, shownAt)
    // No chat, or an activity of 0, leads to the time of the orbel.
    return (home && sessionActivityMs({ ...home, lastMessageAt })) || toEpochMs(updatedAt)
  }
  // The comparison wants a pinned flag, which orbels lack. Sorting works on the mapped copy, so
  // the caller's array keeps its order.
  return orbels
    .map((orbel) => ({ orbel, pinned: false, activity: activityOf(orbel) }))
    .sort(compareByPinnedThenActivity)
    .map(({ orbel }) => orbel)
}
