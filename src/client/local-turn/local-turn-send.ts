import { notBuilt } from '../not-built'
import type { SendChatOptions, SendChatRequest, SendChatResult } from './send-records'

export interface LocalTurnSendMembers {
  /** Takes every message; cloud chats go on to the server. */
  sendChat(request: SendChatRequest, options?: SendChatOptions): Promise<SendChatResult>
}

export function localTurnSendMembers(): LocalTurnSendMembers {
  return notBuilt<LocalTurnSendMembers>('sendChat')
}
