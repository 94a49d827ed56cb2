import { findSessionByAnyId } from '@/api/chat/cloud-session-identity'
import { deleteCloudSession } from '@/api/chat/cloud-sessions'
import type { CloudAuth } from '@/api/http/client-headers'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import { chatsToDelete } from './chats-to-delete'
import { isConnectionFailure, statusOf } from './request-failures'

/** Deletes on the server the chats that the user deletes here, also when it cannot be reached now. */
export interface CloudDeletionMembers {
  /** Never rejects: what the server cannot be told now, it is told by `_finishCloudDeletions`. */
  _deleteCloudSessionOnServer(sessionId: string, session: ChatSession): Promise<void>
  /** Deletes what was deleted while the server could not be reached, or just before the app ended. */
  _finishCloudDeletions(): Promise<void>
}

export function cloudDeletionMembers(
  client: Pick<
    MobileClient,
    | 'accountEpoch'
    | '_getCloudAuth'
    | '_removeLocalCloudSession'
    | '_resolveCloudServerSessionId'
    | '_sessions'
  >,
): CloudDeletionMembers {
  return {
    async _deleteCloudSessionOnServer(sessionId, session) {
      const serverId = client._resolveCloudServerSessionId(session)
      const auth = client._getCloudAuth()
      if (!serverId) {
        console.info('[CloudChat] skip server delete: missing serverSessionId', sessionId)
        return
      }
      if (!auth) {
        console.info('[CloudChat] skip server delete: missing cloud auth', sessionId, serverId)
        return
      }
      await deleteOnServer(auth, serverId, sessionId)
    },

    async _finishCloudDeletions() {
      const { accountEpoch } = client
      for (const serverId of chatsToDelete().ids()) {
        const auth = client._getCloudAuth()
        if (!auth || accountEpoch !== client.accountEpoch) return
        const session = findSessionByAnyId(client._sessions.values(), serverId)
        if (session) client._removeLocalCloudSession(session.id)
        await deleteOnServer(auth, serverId)
      }
    },
  }
}

async function deleteOnServer(auth: CloudAuth, serverId: string, sessionId = ''): Promise<void> {
  const waiting = chatsToDelete()
  waiting.add(serverId)
  try {
    await deleteCloudSession(auth, serverId)
    console.info('[CloudChat] deleted server session', sessionId, serverId)
  } catch (error) {
    console.warn('[CloudChat] delete server session failed:', sessionId, serverId, error)
    if (isConnectionFailure(error) || statusOf(error) >= 500) return
  }
  waiting.remove(serverId)
}
