import { lastConversationMessageId } from '@/api/chat/cloud-session-identity'
import type { ChatSession } from '@/foundation/records/chat-records'
import { noteChatProgress } from '../cloud-turn/chat-progress'
import type { MobileClient } from '../mobile-client'
import { keepAndShow } from '../sessions/keep-and-show'

/** Compares the chats held with what the last listing said of them, to spare most requests. */
export interface ServerStandingMembers {
  _cloudSessionNeedsServerRefresh(sessionId: string, session: ChatSession): boolean
  /** Marks a chat whose reply streamed in as being in step with the server. Never rejects. */
  _syncServerUpdatedAtAfterLocalTurn(sessionId: string): Promise<void>
}

export function serverStandingMembers(
  client: Pick<
    MobileClient,
    | 'accountEpoch'
    | '_activeTurnSessionIds'
    | '_cloudSubmitAborts'
    | '_ensureCloudRegistryFresh'
    | '_notifySessionUpdated'
    | '_persistSessions'
    | '_serverListHeadMessageId'
    | '_serverListRevision'
    | '_serverListUpdatedAt'
    | '_sessions'
    | '_toSessionDetail'
  >,
): ServerStandingMembers {
  return {
    _cloudSessionNeedsServerRefresh(sessionId, session) {
      const { messages, serverUpdatedAt, serverRevision, serverHeadMessageId } = session
      const isRunning = session.activeCloudTurn || client._activeTurnSessionIds.has(sessionId)
      const hasMarks = serverUpdatedAt || serverHeadMessageId || serverRevision !== undefined
      if (isRunning || messages.length === 0 || !hasMarks) return true
      const serverId = session.serverSessionId?.trim()
      if (!serverId) return false
      const listedAt = client._serverListUpdatedAt.get(serverId)
      const listedHead = client._serverListHeadMessageId.get(serverId)
      const listedRevision = client._serverListRevision.get(serverId)
      const head = serverHeadMessageId || lastConversationMessageId(messages)
      // A stream brings the reply, but neither its cards nor what others changed in the chat meanwhile.
      const heldRevision = session.cloudTranscript?.revision ?? Number.POSITIVE_INFINITY
      return (
        Boolean(listedAt && serverUpdatedAt && listedAt > serverUpdatedAt) ||
        Boolean(listedHead && listedHead !== head) ||
        (listedRevision !== undefined &&
          (listedRevision !== serverRevision || listedRevision > heldRevision))
      )
    },

    async _syncServerUpdatedAtAfterLocalTurn(sessionId) {
      const session = client._sessions.get(sessionId)
      const serverId = session?.serverSessionId
      if (!serverId) return
      const progress = noteChatProgress(client, sessionId)
      try {
        await client._ensureCloudRegistryFresh(true)
        if (progress() === 'gone') return
        const listedAt = client._serverListUpdatedAt.get(serverId)
        if (listedAt) session.updatedAt = session.serverUpdatedAt = listedAt
        session.serverHeadMessageId =
          client._serverListHeadMessageId.get(serverId) ||
          session.serverHeadMessageId ||
          lastConversationMessageId(session.messages)
        session.serverRevision = client._serverListRevision.get(serverId) ?? session.serverRevision
        keepAndShow(client, session)
      } catch (error) {
        console.warn('[CloudChat] failed to sync serverUpdatedAt after turn:', error)
      }
    },
  }
}
