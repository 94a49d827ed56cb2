import { notBuilt } from '../not-built'
import type { SessionDetail } from '../sessions/session-records'
import type { SendChatResult } from './send-records'

export interface TurnControlMembers {
  continueChat(input: {
    sessionId: string
    assistantMessageId: string
    reasoningEffort?: string
  }): Promise<SendChatResult>
  stopChat(input: {
    sessionId: string
    streamId?: string
    reason?: 'interrupted' | 'stopped'
  }): Promise<true>
  truncateSessionLocal(
    sessionId: string,
    userMessageId: string,
  ): Promise<{ removedMessageCount: number }>
  rewindSession(sessionId: string, userMessageId: string): Promise<SessionDetail>
  _interruptLocalTurnForBackground(sessionId: string): Promise<void>
}

export function turnControlMembers(): TurnControlMembers {
  return notBuilt<TurnControlMembers>(
    'continueChat',
    'stopChat',
    'truncateSessionLocal',
    'rewindSession',
    '_interruptLocalTurnForBackground',
  )
}
