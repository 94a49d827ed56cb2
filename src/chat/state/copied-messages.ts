import type { ChatMessage } from '@/foundation/records/chat-records'
import { hasSameFields } from '@/foundation/values/same-fields'

/** A message that did not change keeps its copy, so that its row is not drawn again. */
export function copyMessages(messages: ChatMessage[], shown: ChatMessage[]): ChatMessage[] {
  const known = new Map(shown.map((message) => [message.id, message]))
  return messages.map((message) => {
    const copy = known.get(message.id)
    return copy && hasSameFields(copy, message) ? copy : { ...message }
  })
}
