/*
 * Finds a chat by its id or throws, so that callers need not handle a missing one.
 */
import type { ChatSession } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'

export function requireSession(
  client: Pick<MobileClient, '_sessions'>,
  sessionId: string,
): ChatSession {
  const session = client._sessions.get(sessionId)
  if (!session) throw new Error('Session not found')
  return session
}

/** The same, as soon as the chats are loaded. */
export async function loadSession(
  client: Pick<MobileClient, '_hydrateSessions' | '_sessions'>,
  sessionId: string,
): Promise<ChatSession> {
  // Without this wait, a stored chat that is not loaded yet would count as missing.
  await client._hydrateSessions()
  return requireSession(client, sessionId)
}
