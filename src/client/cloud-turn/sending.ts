import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import type { SendChatRequest } from '../turns/send-chat'
import type { OutgoingMessage } from './submit-message'

/** A message on its way. */
export interface Sending {
  chat: ChatSession
  request: SendChatRequest
  message: OutgoingMessage
  abort: AbortController
  /**
   * The ids of what is shown before the server knows it; the server's once it has taken the message.
   * An edited message that runs the chat anew shows nothing of its own.
   */
  rows: { userId: string; replyId: string } | null
  /** What the screens know the reply by until the server names it. */
  ids: { sessionId: string; messageId: string; streamId: string }
  /** Known once the server has accepted the message. */
  turnId?: string
  /** The user has deleted the chat or signed out. */
  hasLeft(): boolean
}

export function makeRows(
  request: SendChatRequest,
  quoteMessageId?: string,
): [ChatMessage, ChatMessage] {
  const createdAt = new Date().toISOString()
  return [
    {
      id: crypto.randomUUID(),
      role: 'user',
      content: request.content,
      createdAt,
      ...(request.images?.length && { images: request.images }),
      ...(quoteMessageId && { quoteMessageId }),
      clientDelivery: 'sending',
    },
    { id: crypto.randomUUID(), role: 'assistant', content: '', createdAt },
  ]
}
