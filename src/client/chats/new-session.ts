import type { ChatSession } from '@/foundation/records/chat-records'
import { sessionWorkingDirectory } from './session-workspace-paths'

/** The record of a chat that is new to this device; without further fields it begins now. */
export function newChatSession({
  id = crypto.randomUUID(),
  ...fields
}: Partial<ChatSession> = {}): ChatSession {
  const now = new Date().toISOString()
  return {
    id,
    title: 'New Chat',
    messages: [],
    createdAt: now,
    updatedAt: now,
    pinnedAt: null,
    archivedAt: null,
    workspaceId: id,
    workingDirectory: sessionWorkingDirectory(id),
    cloudChat: false,
    ...fields,
  }
}
