import type { CloudAgentActivity } from '@/api/chat/cloud-chat-records'
import type { CloudAuth } from '@/api/http/client-headers'
import type { ChatSession } from '@/foundation/records/chat-records'
import { notBuilt } from '../not-built'
import type { AgentBootstrap, SessionDetail } from './session-records'

export interface SessionProjectionMembers {
  getAgentBootstrap(): Promise<AgentBootstrap>
  isCloudChatSession(sessionId: string): boolean
  _toSessionDetail(session: ChatSession): SessionDetail
  _isCloudSessionRecord(session: ChatSession | undefined): boolean
  _resolveCloudServerSessionId(session: ChatSession): string | undefined
  /** Throws unless the chat runs on the server and the account may call it. */
  _requireCloudSessionRemote(sessionId: string): { auth: CloudAuth; serverSessionId: string }
  /** Says whether the activity differs from the one known before. */
  _rememberCloudActivity(sessionId: string, activity?: CloudAgentActivity | null): boolean
  _knownServerSessionIds(): Set<string>
}

export function sessionProjectionMembers(): SessionProjectionMembers {
  return notBuilt<SessionProjectionMembers>(
    'getAgentBootstrap',
    'isCloudChatSession',
    '_toSessionDetail',
    '_isCloudSessionRecord',
    '_resolveCloudServerSessionId',
    '_requireCloudSessionRemote',
    '_rememberCloudActivity',
    '_knownServerSessionIds',
  )
}
