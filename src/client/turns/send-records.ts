import type { MessageImage } from '@/foundation/records/chat-records'
import type { SessionDetail } from '../chats/session-records'

export interface SendChatRequest {
  sessionId: string
  content: string
  images?: MessageImage[]
  modelId?: string
  reasoningEffort?: string
  /** Cloud chats only. */
  quoteMessageId?: string
}

export interface SendChatOptions {
  /** Local chats: write on in that reply. */
  continueAssistantMessageId?: string
  /** Local chats: answer these messages in a new reply. */
  repayReplyToIds?: string[]
  /** Cloud chats: run the chat again from that message. */
  rewindFromMessageId?: string
}

export interface SendChatResult {
  streamId: string
  session: SessionDetail
  assistantMessageId: string
}

export type SendChat = (
  request: SendChatRequest,
  options?: SendChatOptions,
) => Promise<SendChatResult>
