import type { InterruptDecision } from '@/engine/free-chat/free-chat-rules'
import type { ChatSession, MessageImage } from '@/foundation/records/chat-records'
import type { SessionDetail } from '../sessions/session-records'
import type { SendChatResult } from './send-records'

export interface FreeChatInsert {
  sessionId: string
  content: string
  images?: MessageImage[]
  modelId?: string
  quoteMessageId?: string
}

import { notBuilt } from '../not-built'

export interface FreeChatMembers {
  insertFreeChatMessage(input: FreeChatInsert): Promise<SessionDetail>
  evaluateFreeChatInterrupt(input: {
    sessionId: string
    newUserMessage: string
  }): Promise<InterruptDecision>
  discardFreeChatInFlight(input: { sessionId: string; streamId?: string }): Promise<SessionDetail>
  repayFreeChat(input: {
    sessionId: string
    replyToMessageIds?: string[]
    mergeAllDebt?: boolean
    modelId?: string
    reasoningEffort?: string
  }): Promise<SendChatResult>
  setSessionFreeChat(sessionId: string, on: boolean): Promise<SessionDetail>
  _isFreeChatEnabled(session: ChatSession): boolean
  _ensureFreeChatFlag(session: ChatSession): void
  _scheduleCloudFreeChatInterruptEval(sessionId: string, text: string): void
  _maybeRepayFreeChatDebt(sessionId: string): void
}

export function freeChatMembers(): FreeChatMembers {
  return notBuilt<FreeChatMembers>(
    'insertFreeChatMessage',
    'evaluateFreeChatInterrupt',
    'discardFreeChatInFlight',
    'repayFreeChat',
    'setSessionFreeChat',
    '_isFreeChatEnabled',
    '_ensureFreeChatFlag',
    '_scheduleCloudFreeChatInterruptEval',
    '_maybeRepayFreeChatDebt',
  )
}
