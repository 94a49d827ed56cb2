import type { ChatSession } from '@/foundation/records/chat-records'
import { toEpochMs } from '@/foundation/records/session-times'

/**
 * When something happens in a chat on this device: now, but after all that happened before. Messages
 * are shown by their times, and a clock that was set back would put new ones above old ones.
 */
export function timeInChat({ messages }: Pick<ChatSession, 'messages'>): string {
  const latest = messages.reduce(
    (time, { createdAt, finishTime }) => Math.max(time, toEpochMs(finishTime ?? createdAt)),
    0,
  )
  return new Date(Math.max(Date.now(), latest + 1)).toISOString()
}
