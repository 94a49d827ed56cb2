import type { CloudChatMessage } from '@/api/chat/cloud-chat-records'
import type { CloudTranscriptLoad } from '@/api/chat/cloud-transcript'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import type { SessionDetail } from '../sessions/session-records'

export type CloudRefreshOutcome = 'ok' | 'gone' | 'network' | 'error'

import { notBuilt } from '../not-built'

export interface CloudSessionSyncMembers {
  pollCloudSession(sessionId: string): Promise<SessionDetail | null>
  loadOlderMessages(sessionId: string): Promise<SessionDetail | null>
  _mapServerChatMessage(row: CloudChatMessage, local?: ChatMessage): ChatMessage
  _applyCloudSync(sessionId: string, load: CloudTranscriptLoad): void
  _refreshCloudSession(sessionId: string): Promise<CloudRefreshOutcome>
  _cloudSessionNeedsServerRefresh(sessionId: string, session: ChatSession): boolean
  _syncServerUpdatedAtAfterLocalTurn(sessionId: string): Promise<void>
  _deleteCloudSessionOnServer(sessionId: string, session: ChatSession): Promise<void>
}

export function cloudSessionSyncMembers(): CloudSessionSyncMembers {
  return notBuilt<CloudSessionSyncMembers>(
    'pollCloudSession',
    'loadOlderMessages',
    '_mapServerChatMessage',
    '_applyCloudSync',
    '_refreshCloudSession',
    '_cloudSessionNeedsServerRefresh',
    '_syncServerUpdatedAtAfterLocalTurn',
    '_deleteCloudSessionOnServer',
  )
}
