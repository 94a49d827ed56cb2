/*
 * Declares the members for sending in cloud chats and for handling failed sends, and has
 * `notBuilt` supply them.
 */
import type { SendChatOptions, SendChatRequest, SendChatResult } from '../local-turn/send-records'
import { notBuilt } from '../not-built'
import type { SessionDetail } from '../sessions/session-records'

export interface CloudSendMembers {
  deleteFailedSend(sessionId: string, messageId: string): Promise<SessionDetail>
  resendFailedSend(sessionId: string, messageId: string): Promise<SendChatResult>
  _sendCloudChat(request: SendChatRequest, options?: SendChatOptions): Promise<SendChatResult>
}

/**
 * Interfaces do not exist at run time, so the names are passed as text too.
 */
export function cloudSendMembers(): CloudSendMembers {
  return notBuilt<CloudSendMembers>('deleteFailedSend', 'resendFailedSend', '_sendCloudChat')
}
