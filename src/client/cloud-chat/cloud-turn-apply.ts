import type { ChatStreamEvent } from '@/foundation/records/chat-records'

export interface ReboundMessageIds {
  sessionId: string
  localAssistantMessageId: string
  serverAssistantMessageId?: string
  localUserMessageId: string
  serverUserMessageId?: string
}

import { notBuilt } from '../not-built'

export interface CloudTurnApplyMembers {
  _applyCloudTurnEvent(sessionId: string, event: unknown): void
  _mapCloudTurnEvent(sessionId: string, event: unknown): ChatStreamEvent | null
  _rebindCloudTurnMessageIds(ids: ReboundMessageIds): void
}

export function cloudTurnApplyMembers(): CloudTurnApplyMembers {
  return notBuilt<CloudTurnApplyMembers>(
    '_applyCloudTurnEvent',
    '_mapCloudTurnEvent',
    '_rebindCloudTurnMessageIds',
  )
}
