import type { SessionDetail } from '@/client/chats/session-records'
import type { RunningTurn } from '@/client/turns/running-turns'
import { orderFreeChatMessages } from '@/engine/free-chat/free-chat-order'
import { isBlankAssistantReply } from '@/engine/free-chat/reply-debt'
import { stripThinking } from '@/engine/reply/thinking-text'
import type { ChatMessage } from '@/foundation/records/chat-records'
import type { ChatSettings } from '@/foundation/records/client-settings'
import { isFreeChat } from '@/talk/message/display-rules'

/** The reply being written; none while the chat is idle or the reply has no row yet. */
export function streamingAssistantId(
  { messages }: SessionDetail,
  turn: RunningTurn | undefined,
): string | undefined {
  if (!turn) return undefined
  if (messages.some(({ id }) => id === turn.replyId)) return turn.replyId
  // Its id is not known yet, or the server has just given it another.
  return messages.findLast(({ role, turnOutcome }) => role === 'assistant' && !turnOutcome)?.id
}

/** The reply did no more than react to a message. */
const isReactionOnlyReply = ({ turnOutcome, toolExecutions = [], content }: ChatMessage) =>
  turnOutcome === 'complete' &&
  toolExecutions.length > 0 &&
  toolExecutions.every((tool) => tool.toolName === 'message.react') &&
  stripThinking(content) === ''

function orderMessages(
  chat: SessionDetail,
  settings: ChatSettings,
  streamingId: string | undefined,
): ChatMessage[] {
  const { messages, cloudChat } = chat
  const ordered = isFreeChat(chat, settings)
    ? orderFreeChatMessages(messages, {
        cuts: chat.freeChatCuts,
        sessionFreeChat: true,
        streamingAssistantId: streamingId,
        pairReorder: chat.freeChatPairReorder ?? settings.pairReorderDefault,
      })
    : messages
  return ordered.filter((message) => {
    const isFinishedReply = message.role === 'assistant' && message.turnOutcome
    // A question may come without a word around it.
    if (!isFinishedReply || message.interactions?.length) return true
    return !isBlankAssistantReply(message) && !(cloudChat && isReactionOnlyReply(message))
  })
}

type DisplayMessages = typeof orderMessages

/**
 * The messages in the order in which they are shown, without replies that say nothing. A chat is
 * put in order only when more has changed than the text of its running reply: that changes with
 * every frame, and a long chat takes longer than a frame to order.
 */
export const displayMessages: DisplayMessages = rememberLast(orderMessages)

function rememberLast(order: DisplayMessages): DisplayMessages {
  let last: { messages: ChatMessage[]; others: unknown[]; shown: ChatMessage[] } | undefined

  return (chat, settings, streamingId) => {
    const { messages, cloudChat, freeChat, freeChatCuts, freeChatPairReorder } = chat
    const others = [settings, streamingId, cloudChat, freeChat, freeChatCuts, freeChatPairReorder]
    const isOrdered =
      last?.others.every((value, index) => value === others[index]) &&
      differOnlyByReply(last.messages, messages, streamingId)
    const reply = messages.find(({ id }) => id === streamingId)
    const shown =
      last && isOrdered
        ? last.shown.map((message) => (reply?.id === message.id ? reply : message))
        : order(chat, settings, streamingId)
    last = { messages, others, shown }
    return shown
  }
}

const differOnlyByReply = (before: ChatMessage[], now: ChatMessage[], streamingId?: string) =>
  before.length === now.length &&
  now.every((message, index) => {
    const old = before[index]
    if (message === old) return true
    const isReply = message.id === streamingId && old?.id === streamingId
    return isReply && message.turnOutcome === old.turnOutcome
  })
