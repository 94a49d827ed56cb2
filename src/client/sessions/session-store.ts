import type { Unsubscribe } from '@/foundation/listeners'
import type { ChatPrefsPatch } from '@/foundation/records/session-chat-prefs'
import { notBuilt } from '../not-built'
import type { SessionDetail, SessionStorageDiagnostics } from './session-records'

export interface SessionStoreMembers {
  /** One hydration at a time; whoever adds or changes chats waits for it first. */
  _hydrateSessions(): Promise<void>
  /** Forgets the chats of the profile before and loads those of the one now bound. */
  _reloadSessions(): Promise<void>
  /** Queues a write of the newest state; false when the chats had to be loaded first. */
  _persistSessions(options?: { mayBeEmpty?: boolean }): boolean
  getSessionStorageDiagnostics(): SessionStorageDiagnostics & { sessionCount: number }
  setSessionChatPrefs(sessionId: string, patch: ChatPrefsPatch): Promise<SessionDetail>
  onSessionUpdated(listener: (session: SessionDetail) => void): Unsubscribe
  _notifySessionUpdated(session: SessionDetail): void
  onSessionsListChanged(listener: () => void): Unsubscribe
  _notifySessionsListChanged(): void
}

export function sessionStoreMembers(): SessionStoreMembers {
  return notBuilt<SessionStoreMembers>(
    '_hydrateSessions',
    '_reloadSessions',
    '_persistSessions',
    'getSessionStorageDiagnostics',
    'setSessionChatPrefs',
    'onSessionUpdated',
    '_notifySessionUpdated',
    'onSessionsListChanged',
    '_notifySessionsListChanged',
  )
}
