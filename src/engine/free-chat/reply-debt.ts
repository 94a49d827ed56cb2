import type { ChatMessage } from '@/foundation/records/chat-records'
import { stripThinking } from '../reply/thinking-text'

/** A reply without anything to show but, perhaps, its reasoning. */
export function isBlankAssistantReply(message: ChatMessage): boolean {
  return (
    message.role === 'assistant' &&
    !message.images?.length &&
    !message.toolExecutions?.length &&
    !message.silentToolFailure &&
    !message.streamError?.trim() &&
    stripThinking(message.content) === ''
  )
}

const ANSWERING_OUTCOMES: readonly unknown[] = ['complete', 'interrupted', 'stopped']

/** The ids of the user messages that no finished reply answers, in their order. */
export function findFreeChatReplyDebt(messages: readonly ChatMessage[]): string[] {
  const answered = new Set<string>()
  let lastUserMessageId: string | undefined
  for (const message of messages) {
    if (message.role === 'user') lastUserMessageId = message.id
    else if (ANSWERING_OUTCOMES.includes(message.turnOutcome) && !isBlankAssistantReply(message)) {
      const ids = message.replyToMessageIds?.length
        ? message.replyToMessageIds
        : [lastUserMessageId]
      for (const id of ids) if (id) answered.add(id)
    }
  }
  return messages
    .filter((message) => message.role === 'user' && !answered.has(message.id))
    .map((message) => message.id)
}

/**
 * The oldest message that still waits for an answer, after a turn has ended well or was given up
 * for a newer message. Where a reply stayed empty because the user stopped it or the model had
 * nothing to say, nobody waits any more: else it would begin anew at once, and for ever. Nor
 * after two failures: one message that always fails must not keep later ones from their answer.
 */
export function nextMessageToAnswer(
  messages: readonly ChatMessage[],
  { wasGivenUp }: { wasGivenUp: boolean },
): string | undefined {
  const replies = messages.filter((message) => message.role === 'assistant')
  const lastReply = replies.at(-1)
  if (!wasGivenUp && !(lastReply && hasEndedWell(lastReply))) return undefined
  const isSettled = (messageId: string) => {
    const tries = replies.filter((reply) => reply.replyToMessageIds?.includes(messageId))
    const failures = tries.filter(({ turnOutcome }) => turnOutcome === 'error')
    return tries.some(hasEndedWell) || failures.length > 1
  }
  return findFreeChatReplyDebt(messages).find((messageId) => !isSettled(messageId))
}

const hasEndedWell = ({ turnOutcome }: ChatMessage) =>
  turnOutcome === 'complete' || turnOutcome === 'stopped'
