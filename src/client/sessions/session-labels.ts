/*
 * Renames, pins and archives chats. Each action becomes a set of marks that goes through one
 * function: it waits for the chats, changes the one meant, waits until it is saved, and returns a
 * fresh bootstrap.
 */
import type { ChatSession } from '@/foundation/records/chat-records'
import type { ChatBook } from '../chats/chat-book'
import type { AgentBootstrap } from '../chats/session-records'
import type { LlmSessions } from '../model-call/llm-session'

/** What the user does to a chat in the lists. */
export interface SessionLabelMembers {
  renameSession(sessionId: string, title: string): Promise<AgentBootstrap>
  setSessionPinned(sessionId: string, pinned: boolean): Promise<AgentBootstrap>
  setSessionArchived(sessionId: string, archived: boolean): Promise<AgentBootstrap>
  /** For the desktop app. */
  copySessionId(sessionId: string): Promise<void>
}

export function sessionLabelMembers(
  chats: ChatBook,
  getAgentBootstrap: () => Promise<AgentBootstrap>,
  llmSessions: Pick<LlmSessions, 'rename'>,
): SessionLabelMembers {
  async function mark(sessionId: string, marks: Partial<ChatSession>): Promise<AgentBootstrap> {
    await chats.whenLoaded()
    const chat = chats.get(sessionId)
    // An unknown id is no error: nothing changes, and the caller still gets the bootstrap.
    if (chat) {
      chats.change(chat, marks)
      await chats.whenSaved()
      // Only a rename carries a title, so pinning and archiving leave the LLM session alone.
      if (marks.title !== undefined) llmSessions.rename(sessionId, marks.title)
    }
    return getAgentBootstrap()
  }

  // Setting a mark stores the present time, and taking it away stores null.
  const timeIf = (isSet: boolean) => (isSet ? new Date().toISOString() : null)

  return {
    renameSession: (sessionId, title) => mark(sessionId, { title }),
    setSessionPinned: (sessionId, pinned) => mark(sessionId, { pinnedAt: timeIf(pinned) }),
    setSessionArchived: (sessionId, archived) => mark(sessionId, { archivedAt: timeIf(archived) }),
    // Does nothing here.
    copySessionId: async () => {},
  }
}
