/** The milliseconds of an ISO time; 0 when it is missing or unreadable. */
export function toEpochMs(time: string | null | undefined): number {
  return (time && Date.parse(time)) || 0
}

/** The newest readable creation time, taking the messages in their order. */
export function lastMessageCreatedAt(
  messages: readonly { createdAt: string }[],
): string | undefined {
  return messages.findLast((message) => toEpochMs(message.createdAt) > 0)?.createdAt
}

/** The later of two times, the first of equal ones; nothing when neither is readable. */
export function laterTimestamp(a?: string | null, b?: string | null): string | undefined {
  const [timeA, timeB] = [toEpochMs(a), toEpochMs(b)]
  if (timeA === 0 && timeB === 0) return undefined
  return (timeA >= timeB ? a : b) ?? undefined
}

/** When something last happened in a chat, in milliseconds. */
export function sessionActivityMs(summary: { lastMessageAt?: string; updatedAt?: string }): number {
  return toEpochMs(summary.lastMessageAt) || toEpochMs(summary.updatedAt)
}

interface ListPlace {
  pinned: boolean
  activity: number
}

/** Sorts pinned entries first, then the most recently active. */
export function compareByPinnedThenActivity(a: ListPlace, b: ListPlace): number {
  return Number(b.pinned) - Number(a.pinned) || b.activity - a.activity
}
