import type { SessionSummary } from '@/client/chats/session-records'
import { laterTimestamp, toEpochMs } from '@/foundation/records/session-times'

/** The chats that the user holds; the logs of mini programs and channels are found elsewhere. */
export const ownChats = (sessions: readonly SessionSummary[]): SessionSummary[] =>
  sessions.filter(({ miniprogTask, channelLane }) => !miniprogTask && !channelLane)

/**
 * When something last happened in a chat. Of messages written on another device the app hears before
 * it loads the chat itself.
 */
export const lastActiveAt = ({ updatedAt, lastMessageAt }: SessionSummary): string =>
  laterTimestamp(updatedAt, lastMessageAt) ?? updatedAt

interface TaskListOptions {
  archived: boolean
  /** Home chats stand with their orbels, not among the tasks. */
  isHomeChat: (session: SessionSummary) => boolean
}

/** Pinned chats first, the last one pinned on top; then the others, the latest on top. */
export function taskList(
  sessions: readonly SessionSummary[],
  { archived, isHomeChat }: TaskListOptions,
): SessionSummary[] {
  return sessions
    .filter((session) => Boolean(session.archivedAt) === archived && !isHomeChat(session))
    .sort(
      (a, b) =>
        toEpochMs(b.pinnedAt) - toEpochMs(a.pinnedAt) ||
        toEpochMs(lastActiveAt(b)) - toEpochMs(lastActiveAt(a)),
    )
}
