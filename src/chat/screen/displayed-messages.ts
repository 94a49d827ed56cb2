import type { SessionDetail } from '@/client/sessions/session-records'
import { orderFreeChatMessages } from '@/engine/free-chat/free-chat-order'
import { isBlankAssistantReply } from '@/engine/free-chat/free-chat-rules'
import type { ChatMessage } from '@/foundation/records/chat-records'
import type { ChatSettings } from '@/foundation/records/client-settings'
import { isReactionOnlyReply } from '../message-snippet'
import { isFreeChat } from './display-rules'
import type { ChatTurnUiState } from './turn-state'

/** The reply being written; none while the chat is idle or the reply has no row yet. */
export function streamingAssistantId(
  { id, messages }: SessionDetail,
  { streamingBySession }: Pick<ChatTurnUiState, 'streamingBySession'>,
): string | undefined {
  const replyId = streamingBySession[id]
  return replyId === 'pending'
    ? messages.findLast(({ role, turnOutcome }) => role === 'assistant' && !turnOutcome)?.id
    : replyId
}

/** The messages in the order in which they are shown, without replies that say nothing. */
export function displayMessages(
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
    if (!isFinishedReply) return true
    return !isBlankAssistantReply(message) && !(cloudChat && isReactionOnlyReply(message))
  })
}
