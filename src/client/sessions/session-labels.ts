import type { ChatSession } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import type { AgentBootstrap } from './session-records'

/** What the user does to a chat in the lists. */
export interface SessionLabelMembers {
  renameSession(sessionId: string, title: string): Promise<AgentBootstrap>
  setSessionPinned(sessionId: string, pinned: boolean): Promise<AgentBootstrap>
  setSessionArchived(sessionId: string, archived: boolean): Promise<AgentBootstrap>
  /** For the desktop app. */
  copySessionId(sessionId: string): Promise<void>
}

export function sessionLabelMembers(
  client: Pick<
    MobileClient,
    | 'getAgentBootstrap'
    | '_hydrateSessions'
    | '_persistSessions'
    | '_sessions'
    | '_syncLlmSessionTitle'
    | '_whenPersisted'
  >,
): SessionLabelMembers {
  async function mark(sessionId: string, marks: Partial<ChatSession>): Promise<AgentBootstrap> {
    await client._hydrateSessions()
    const session = client._sessions.get(sessionId)
    if (session) {
      Object.assign(session, marks)
      client._persistSessions()
      await client._whenPersisted()
      if (marks.title !== undefined) client._syncLlmSessionTitle(sessionId, marks.title)
    }
    return client.getAgentBootstrap()
  }

  const timeIf = (isSet: boolean) => (isSet ? new Date().toISOString() : null)

  return {
    renameSession: (sessionId, title) => mark(sessionId, { title }),
    setSessionPinned: (sessionId, pinned) => mark(sessionId, { pinnedAt: timeIf(pinned) }),
    setSessionArchived: (sessionId, archived) => mark(sessionId, { archivedAt: timeIf(archived) }),
    copySessionId: async () => {},
  }
}
