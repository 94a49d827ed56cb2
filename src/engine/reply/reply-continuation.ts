import type { ChatMessage, ToolExecution } from '@/foundation/records/chat-records'
import { hasCutOffNotice } from './cut-off-notice'

/** What the user is taken to say when a cloud reply is to go on. */
export const CONTINUE_TURN_USER_TEXT = '继续'

/** A message of any chat, as far as it tells how a reply ended. */
type EndedMessage = Pick<
  ChatMessage,
  'role' | 'content' | 'turnOutcome' | 'finishTime' | 'streamError'
> & { toolExecutions?: Pick<ToolExecution, 'status'>[] }

/** Whether the reply was cut off. `busy`: a turn of the chat is running. */
export function canContinueReply(message: EndedMessage, busy = false): boolean {
  const { turnOutcome, content } = message
  if (busy || message.role !== 'assistant' || turnOutcome === 'interrupted') return false
  if (hasCutOffNotice(content)) return true
  if (turnOutcome === 'complete') return false
  return (
    turnOutcome === 'stopped' ||
    turnOutcome === 'error' ||
    Boolean(message.toolExecutions?.some((tool) => tool.status === 'running')) ||
    (!turnOutcome && !message.finishTime && content.trim() !== '')
  )
}

/**
 * How a reply counts that is cut off. One that has used tools counts as stopped: what they did stays in
 * sight, and the user may have it go on, where a new one would do their work again.
 */
export function outcomeOfCutOff(
  { toolExecutions }: Pick<ChatMessage, 'toolExecutions'>,
  asked: 'stopped' | 'interrupted',
): 'stopped' | 'interrupted' {
  return toolExecutions?.some(({ preparing }) => !preparing) ? 'stopped' : asked
}

export function canRetryReply(message: EndedMessage, busy = false): boolean {
  const hasFailed = message.turnOutcome === 'error' || Boolean(message.streamError?.trim())
  return !busy && message.role === 'assistant' && hasFailed
}

/** A reply of which nothing has arrived yet. */
export function isPendingReplyPlaceholder(message: EndedMessage): boolean {
  return (
    message.role === 'assistant' &&
    !message.turnOutcome &&
    !message.finishTime &&
    !message.streamError &&
    !message.toolExecutions?.length &&
    message.content.trim() === ''
  )
}

/** The last reply of a conversation, if the user can still do something about it. */
function findLastReply<Message extends EndedMessage>(
  messages: readonly Message[],
  busy: boolean,
  isWanted: (reply: Message) => boolean,
): Message | undefined {
  if (busy || !messages.some((message) => message.role === 'user')) return undefined
  const last = messages.findLast((message) => !isPendingReplyPlaceholder(message))
  return last && isWanted(last) ? last : undefined
}

export function findContinuableReply<Message extends EndedMessage>(
  messages: readonly Message[],
  busy = false,
): Message | undefined {
  return findLastReply(messages, busy, (reply) => canContinueReply(reply))
}

export function findRetryableReply<Message extends EndedMessage>(
  messages: readonly Message[],
  busy = false,
): Message | undefined {
  return findLastReply(messages, busy, (reply) => canRetryReply(reply))
}

/** The continuable reply, when it says itself that it was cut off. */
export function findCutOffReply<Message extends EndedMessage>(
  messages: readonly Message[],
  busy = false,
): Message | undefined {
  const reply = findContinuableReply(messages, busy)
  return reply && hasCutOffNotice(reply.content) ? reply : undefined
}

/** The ended reply as one that is being written. */
export function resetTurnOutcome(message: ChatMessage): ChatMessage {
  const {
    turnOutcome: _,
    finishTime: __,
    streamError: ___,
    streamErrorCode: ____,
    latency: _____,
    ...reply
  } = message
  return reply
}

interface ReplyStreamError {
  error: string
  code?: string
}

function replyStreamError(message: ChatMessage): ReplyStreamError | null {
  const error = message.streamError?.trim()
  if (!error) return null
  return message.streamErrorCode ? { error, code: message.streamErrorCode } : { error }
}

/** The newest failure among the replies since the user last wrote. */
export function findLastStreamError(
  messages: readonly ChatMessage[],
): (ReplyStreamError & { messageId: string }) | null {
  const lastOther = messages.findLastIndex((message) => message.role !== 'assistant')
  const failed = messages.slice(lastOther + 1).findLast((reply) => replyStreamError(reply))
  const error = failed && replyStreamError(failed)
  return error ? { messageId: failed.id, ...error } : null
}
