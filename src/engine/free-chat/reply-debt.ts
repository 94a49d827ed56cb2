import type { ChatMessage } from '@/foundation/records/chat-records'
import { replyBodyText, stripThinking } from '../reply/thinking-text'

/** What the user reads of a reply that ended without a word. */
export const NO_ANSWER = 'The model gave no answer.'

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

/** An interrupted reply of which nothing can be read: its message waits for another one. */
export function isEmptyInterruptedReply(
  message: Pick<ChatMessage, 'role' | 'turnOutcome' | 'content'>,
): boolean {
  return (
    message.role === 'assistant' &&
    message.turnOutcome === 'interrupted' &&
    replyBodyText(message.content) === ''
  )
}

const ANSWERING_OUTCOMES: readonly unknown[] = ['complete', 'interrupted', 'stopped']

const isAnswer = (reply: ChatMessage) =>
  ANSWERING_OUTCOMES.includes(reply.turnOutcome) &&
  !isBlankAssistantReply(reply) &&
  !isEmptyInterruptedReply(reply)

/** The ids of the user messages that no finished reply answers, in their order. */
export function findFreeChatReplyDebt(messages: readonly ChatMessage[]): string[] {
  const answered = new Set<string>()
  let lastUserMessageId: string | undefined
  for (const message of messages) {
    if (message.role === 'user') lastUserMessageId = message.id
    else if (isAnswer(message)) {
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

/** One message that always fails must not keep later ones from their answer. */
const MAX_FAILURES = 2

const hasEndedWell = ({ turnOutcome }: ChatMessage) =>
  turnOutcome === 'complete' || turnOutcome === 'stopped'

/** The oldest message that still waits, once a turn ended well or was given up for a newer message. */
export function nextMessageToAnswer(
  messages: readonly ChatMessage[],
  { wasGivenUp }: { wasGivenUp: boolean },
): string | undefined {
  const replies = messages.filter((message) => message.role === 'assistant')
  const lastReply = replies.at(-1)
  if (!wasGivenUp && !(lastReply && hasEndedWell(lastReply))) return undefined

  return findFreeChatReplyDebt(messages).find((messageId) => {
    const tries = replies.filter((reply) => reply.replyToMessageIds?.includes(messageId))
    // Even when it is empty: the user stopped it, or the model would have nothing to say for ever.
    if (tries.some(hasEndedWell)) return false
    return tries.filter(({ turnOutcome }) => turnOutcome === 'error').length < MAX_FAILURES
  })
}
