import type { ChatMessage } from '@/foundation/records/chat-records'
import { notBuilt } from '../not-built'
import type { AgentBootstrap, SessionDetail } from './session-records'

export interface SessionLifecycleMembers {
  createSession(options?: {
    title?: string
    cloudChat?: boolean
    modelId?: string
    existingServerSessionId?: string
    initialMessages?: ChatMessage[]
  }): Promise<SessionDetail>
  getSession(sessionId: string, options?: { forceRefresh?: boolean }): Promise<SessionDetail>
  getSessionSync(sessionId: string): SessionDetail | null
  deleteSession(sessionId: string): Promise<AgentBootstrap>
  renameSession(sessionId: string, title: string): Promise<AgentBootstrap>
  setSessionPinned(sessionId: string, pinned: boolean): Promise<AgentBootstrap>
  setSessionArchived(sessionId: string, archived: boolean): Promise<AgentBootstrap>
  copySessionId(sessionId: string): Promise<void>
  _removeLocalCloudSession(sessionId: string, options?: { notify?: boolean }): void
}

export function sessionLifecycleMembers(): SessionLifecycleMembers {
  return notBuilt<SessionLifecycleMembers>(
    'createSession',
    'getSession',
    'getSessionSync',
    'deleteSession',
    'renameSession',
    'setSessionPinned',
    'setSessionArchived',
    'copySessionId',
    '_removeLocalCloudSession',
  )
}
