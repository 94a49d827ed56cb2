import type { ChatMessage } from '@/foundation/records/chat-records'
import { isPeerOrigin } from '@/talk/message/peer-tip'

const isQuestion = ({ role, origin }: ChatMessage) => role === 'user' && !isPeerOrigin(origin)

/** Without a word about it, a reply answers what the user had written last. */
function findAnswered(messages: readonly ChatMessage[]): Map<string, string> {
  const answered = new Map<string, string>()
  let last: string | undefined
  for (const message of messages) {
    if (isQuestion(message)) last = message.id
    const target = message.replyToMessageIds?.at(-1) ?? last
    if (target) answered.set(message.id, target)
  }
  return answered
}

/**
 * Which message of the user a reply answers, for those replies whose place doesn't tell: each has
 * another message of the user right above it. Of a reply in several rows, the first one counts.
 */
export function findReplyLinks(
  messages: readonly ChatMessage[],
  shown: readonly ChatMessage[],
): Map<string, string> {
  const answered = findAnswered(messages)
  const links = new Map<string, string>()
  const begunTurns = new Set<string>()
  let above: string | undefined
  for (const message of shown) {
    const { id, role, logicalTurnId } = message
    if (isQuestion(message)) above = id
    if (role !== 'assistant' || isPeerOrigin(message.origin)) continue
    const isFirstRow = !logicalTurnId || !begunTurns.has(logicalTurnId)
    if (logicalTurnId) begunTurns.add(logicalTurnId)
    const target = answered.get(id)
    if (isFirstRow && target && above && target !== above) links.set(id, target)
  }
  return links
}
