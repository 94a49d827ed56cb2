import type { ChatMessage } from '@/foundation/records/chat-records'
import type { MemoryCardEvent } from './memory-cards'

/** From the user's message before a reply to the user's next one; an absent end is open. */
interface TurnWindow {
  from?: string
  to?: string
}

export function turnWindowAround(
  messages: Pick<ChatMessage, 'id' | 'role' | 'createdAt'>[],
  messageId: string,
): TurnWindow | null {
  const index = messages.findIndex((message) => message.id === messageId)
  if (index < 0) return null
  const isFromUser = (message: { role: string }) => message.role === 'user'
  return {
    from: messages.slice(0, index).findLast(isFromUser)?.createdAt,
    to: messages.slice(index + 1).find(isFromUser)?.createdAt,
  }
}

export function filterEventsInWindow<Event extends Pick<MemoryCardEvent, 'createdAt'>>(
  events: Event[],
  { from, to }: TurnWindow,
): Event[] {
  const start = from === undefined ? Number.NEGATIVE_INFINITY : Date.parse(from)
  const end = to === undefined ? Number.POSITIVE_INFINITY : Date.parse(to)
  return events.filter((event) => {
    const time = Date.parse(event.createdAt)
    return time >= start && time < end
  })
}
