import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import type { SendChatRequest } from '../turns/send-records'
import type { OutgoingMessage } from './submit-message'

export interface OptimisticRows {
  user: ChatMessage
  reply: ChatMessage
}

/** A message on its way. */
export interface Sending {
  session: ChatSession
  request: SendChatRequest
  message: OutgoingMessage
  abort: AbortController
  /** Shown before the server knows them. An edited message that runs the chat anew has none. */
  rows: OptimisticRows | null
  /** What the screens know the reply by until the server names it. */
  ids: { sessionId: string; messageId: string; streamId: string }
  /** Known once the server has accepted the message. */
  turnId?: string
  /** The user has deleted the chat or signed out. */
  hasLeft(): boolean
}

export function makeRows(request: SendChatRequest, quoteMessageId?: string): OptimisticRows {
  const createdAt = new Date().toISOString()
  return {
    user: {
      id: crypto.randomUUID(),
      role: 'user',
      content: request.content,
      createdAt,
      ...(request.images?.length && { images: request.images }),
      ...(quoteMessageId && { quoteMessageId }),
      clientDelivery: 'sending',
    },
    reply: { id: crypto.randomUUID(), role: 'assistant', content: '', createdAt },
  }
}
