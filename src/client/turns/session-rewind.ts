import { postSessionRewind } from '@/api/chat/cloud-sessions'
import { loadCloudTranscript } from '@/api/chat/cloud-transcript'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import { requireCloudChatAuth } from '../sessions/cloud-chat-access'
import { loadSession } from '../sessions/required-session'
import type { SessionDetail } from '../sessions/session-records'

/** Takes a chat back to before a message, so that the user can write it anew. */
export interface SessionRewindMembers {
  /** Removes a user message and all that follows it. */
  truncateSessionLocal(
    sessionId: string,
    userMessageId: string,
  ): Promise<{ removedMessageCount: number }>
  rewindSession(sessionId: string, userMessageId: string): Promise<SessionDetail>
}

export function sessionRewindMembers(
  client: Pick<
    MobileClient,
    | 'isSessionTurnActive'
    | '_appendHarnessEvent'
    | '_applyCloudSync'
    | '_getCloudAuth'
    | '_hydrateSessions'
    | '_persistSessions'
    | '_sessions'
    | '_toSessionDetail'
    | '_whenPersisted'
  >,
): SessionRewindMembers {
  async function truncateSessionLocal(sessionId: string, userMessageId: string) {
    await client._hydrateSessions()
    const session = client._sessions.get(sessionId)
    const rewindToIndex =
      session?.messages.findIndex(({ id, role }) => id === userMessageId && role === 'user') ?? -1
    if (!session || rewindToIndex < 0) return { removedMessageCount: 0 }

    const removedMessageCount = session.messages.length - rewindToIndex
    session.messages = session.messages.slice(0, rewindToIndex)
    session.updatedAt = new Date().toISOString()
    client._persistSessions()
    await client._whenPersisted()
    await client._appendHarnessEvent(sessionId, {
      event: 'session-rewound',
      messageId: userMessageId,
      summary: `Rewound chat from edited user message (${removedMessageCount} message(s) removed)`,
      debugContent: JSON.stringify({ removedMessageCount, rewindToIndex }),
    })
    return { removedMessageCount }
  }

  async function rewindCloudSession(session: ChatSession, serverId: string, messageId: string) {
    const auth = requireCloudChatAuth(client)
    const { detail } = await postSessionRewind(auth, serverId, messageId)
    const load = detail
      ? { detail }
      : await loadCloudTranscript(auth, serverId, session.cloudTranscript)
    client._applyCloudSync(session.id, load)
  }

  return {
    truncateSessionLocal,

    async rewindSession(sessionId, userMessageId) {
      const session = await loadSession(client, sessionId)
      if (client.isSessionTurnActive(sessionId)) {
        throw new Error('Wait for the active response to finish before editing this message.')
      }
      const { cloudChat, serverSessionId } = session
      if (cloudChat && serverSessionId) {
        await rewindCloudSession(session, serverSessionId, userMessageId)
      } else {
        await truncateSessionLocal(sessionId, userMessageId)
      }
      return client._toSessionDetail(await loadSession(client, sessionId))
    },
  }
}
