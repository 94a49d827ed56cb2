import { appendImagePlaceholders } from '@/foundation/models/image-replay'
import { isWrittenByUser } from '@/foundation/records/chat-interactions'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { cutText } from '@/foundation/values/cut-text'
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

/** However it ended, what a reply has done with its tools would be done twice by another one. */
const hasDoneWork = ({ turnOutcome, toolExecutions }: ChatMessage) =>
  Boolean(turnOutcome && toolExecutions?.length)

const isAnswer = (reply: ChatMessage) =>
  hasDoneWork(reply) ||
  (ANSWERING_OUTCOMES.includes(reply.turnOutcome) &&
    !isBlankAssistantReply(reply) &&
    !isEmptyInterruptedReply(reply))

/** The replies, each with the ids of the messages that it is for: those that it names, or the one before it. */
function repliesIn(messages: readonly ChatMessage[]): { reply: ChatMessage; to: string[] }[] {
  let lastUserMessage: string[] = []
  return messages.flatMap((message) => {
    if (message.role === 'user') {
      lastUserMessage = [message.id]
      return []
    }
    const { replyToMessageIds: named } = message
    return { reply: message, to: named?.length ? named : lastUserMessage }
  })
}

/** The ids of the messages that a reply which counts is for. */
export function messagesRepliedTo(
  messages: readonly ChatMessage[],
  counts: (reply: ChatMessage) => boolean,
): Set<string> {
  const counted = repliesIn(messages).filter(({ reply }) => counts(reply))
  return new Set(counted.flatMap(({ to }) => to))
}

/** The ids of the user's messages that no finished reply answers, in their order. */
export function findFreeChatReplyDebt(messages: readonly ChatMessage[]): string[] {
  const answered = messagesRepliedTo(messages, isAnswer)
  return messages
    .filter((message) => isWrittenByUser(message) && !answered.has(message.id))
    .map(({ id }) => id)
}

/**
 * Those that still get a reply by themselves. What the user stopped doesn't, though it has none to show: the
 * next replies are to know that it was stopped.
 */
export function findWaitingMessages(messages: readonly ChatMessage[]): string[] {
  const stopped = messagesRepliedTo(
    messages,
    ({ turnOutcome, finishTime }) => turnOutcome === 'stopped' && finishTime !== undefined,
  )
  return findFreeChatReplyDebt(messages).filter((id) => !stopped.has(id))
}

/** Begins the paragraph of a question that tells what was written after it. */
export const WRITTEN_SINCE =
  '[Written since, and answered next. Do nothing of it yet, and nothing here that it changes or takes back:'

/** In letters, of each message: a long text that was pasted has its own turn. */
const MAX_WORDS_SINCE = 1000

/**
 * What a reply to some messages is based on: these at the end, where models look for what to answer, and
 * without those that wait for replies of their own. Of these, the later ones are told with the question:
 * the user may have thought better of it.
 */
export function historyFor(
  answeredIds: readonly string[],
  messages: readonly ChatMessage[],
  waitingIds: readonly string[],
): ChatMessage[] {
  const isAnswered = ({ id }: ChatMessage) => answeredIds.includes(id)
  const isWaiting = (message: ChatMessage) =>
    waitingIds.includes(message.id) && !isAnswered(message)
  const later = messages.slice(messages.findLastIndex(isAnswered) + 1).filter(isWaiting)
  const words = later.map(({ content, images }) =>
    cutText(appendImagePlaceholders(content, images), MAX_WORDS_SINCE),
  )
  const note = later.length > 0 ? `\n\n${WRITTEN_SINCE}\n${words.join('\n')}]` : ''
  const questions = messages.filter(isAnswered)
  return [
    ...messages.filter((message) => !isWaiting(message) && !isAnswered(message)),
    ...questions.slice(0, -1),
    ...questions.slice(-1).map((last) => ({ ...last, content: last.content + note })),
  ]
}

/** Replies to earlier messages that stand after this one, as it was written while they were still to come. */
export function repliesToEarlier(
  messages: readonly ChatMessage[],
  messageId: string,
): ChatMessage[] {
  const index = messages.findIndex(({ id }) => id === messageId)
  const earlier = new Set(messages.slice(0, index).map(({ id }) => id))
  return messages
    .slice(index)
    .filter(({ replyToMessageIds: ids }) => ids?.some((id) => earlier.has(id)))
}

/** Cut off before its first word or tool. One that the user stopped there has the time of its end. */
const wasCutOffUnsaid = (reply: ChatMessage) =>
  !hasDoneWork(reply) &&
  (isEmptyInterruptedReply(reply) ||
    (reply.turnOutcome === 'stopped' && !reply.finishTime && isBlankAssistantReply(reply)))

/**
 * The ids of the last messages of a chat for which the app ended before it began a reply, in their
 * order. What failed or was stopped has had its reply.
 */
export function findUnheardMessages(messages: readonly ChatMessage[]): string[] {
  const heard = messagesRepliedTo(messages, (reply) => !wasCutOffUnsaid(reply))
  const last = messages.findLastIndex(({ id }) => heard.has(id))
  return messages
    .slice(last + 1)
    .filter(isWrittenByUser)
    .map(({ id }) => id)
}

/** A phone that the user takes up and puts away again would have each look at it paid for. */
const MAX_CUT_OFF = 3

/** Whether the replies to a message were cut off so often that only the user asks for another one. */
export function isCutOffEachTime(messages: readonly ChatMessage[], messageId: string): boolean {
  const tries = repliesIn(messages).filter(({ to }) => to.includes(messageId))
  return tries.filter(({ reply }) => wasCutOffUnsaid(reply)).length >= MAX_CUT_OFF
}

/** One message that always fails must not keep later ones from their answer. */
const MAX_FAILURES = 2

const hasEndedWell = ({ turnOutcome }: ChatMessage) =>
  turnOutcome === 'complete' || turnOutcome === 'stopped'

/** The oldest message that still waits, once a turn has ended. */
export function nextMessageToAnswer(messages: readonly ChatMessage[]): string | undefined {
  const replies = repliesIn(messages)
  // What has failed is tried again only when the model answers; what waits behind it has its turn at once.
  const maxFailures = replies.at(-1)?.reply.turnOutcome === 'error' ? 1 : MAX_FAILURES

  return findFreeChatReplyDebt(messages).find((messageId) => {
    const tries = replies.filter(({ to }) => to.includes(messageId)).map(({ reply }) => reply)
    // Even when it is empty: the user stopped it, or the model would have nothing to say for ever.
    if (tries.some(hasEndedWell)) return false
    return tries.filter(({ turnOutcome }) => turnOutcome === 'error').length < maxFailures
  })
}
