import { CloudChatApiError } from '@/api/chat/cloud-chat-records'
import { patchCloudSession } from '@/api/chat/cloud-sessions'
import type { ChatSession } from '@/foundation/records/chat-records'
import {
  applySessionChatPrefs,
  buildChatPrefsPatch,
  type ChatPrefsPatch,
} from '@/foundation/records/session-chat-prefs'
import type { MobileClient } from '../mobile-client'
import { switchFreeChat } from './free-chat-switch'
import type { SessionDetail } from './session-records'

export interface ChatPreferenceMembers {
  setSessionChatPrefs(sessionId: string, patch: ChatPrefsPatch): Promise<SessionDetail>
}

export function chatPreferenceMembers(
  client: Pick<
    MobileClient,
    | '_getCloudAuth'
    | '_hydrateSessions'
    | '_notifySessionUpdated'
    | '_persistSessions'
    | '_sessions'
    | '_toSessionDetail'
    | '_whenPersisted'
  >,
): ChatPreferenceMembers {
  /** The server's copy follows; when it cannot be reached the choice holds on this device. */
  async function tellServer(session: ChatSession, patch: ChatPrefsPatch): Promise<void> {
    const auth = client._getCloudAuth()
    const body = buildChatPrefsPatch(patch)
    if (!session.cloudChat || !session.serverSessionId || !auth || !body) return
    try {
      const answer = await patchCloudSession(auth, session.serverSessionId, body)
      if (client._sessions.get(session.id) !== session) return
      applySessionChatPrefs(session, answer)
      client._persistSessions()
    } catch (error) {
      console.warn('[CloudChat] session prefs patch failed:', error)
    }
  }

  return {
    async setSessionChatPrefs(sessionId, patch) {
      await client._hydrateSessions()
      const session = client._sessions.get(sessionId)
      if (!session) throw new CloudChatApiError('Session not found', 404)
      applyPatch(session, patch)
      session.updatedAt = new Date().toISOString()
      client._persistSessions()
      await client._whenPersisted()
      await tellServer(session, patch)
      const detail = client._toSessionDetail(session)
      if (client._sessions.get(sessionId) === session) client._notifySessionUpdated(detail)
      return detail
    },
  }
}

function applyPatch(session: ChatSession, patch: ChatPrefsPatch): void {
  const { freeChat, pairReorder, showReplyLinks, showProcess, responseMode, narrationPolicy } =
    patch
  if (freeChat !== undefined) switchFreeChat(session, freeChat)
  if (pairReorder !== undefined) session.freeChatPairReorder = pairReorder
  if (showReplyLinks !== undefined) session.showReplyLinks = showReplyLinks
  if (showProcess !== undefined) session.showProcess = showProcess
  // The quick mode has its own way of showing the process.
  else if (responseMode === 'high-responsiveness') session.showProcess = undefined
  if (responseMode !== undefined) session.responseMode = responseMode ?? undefined
  if (narrationPolicy !== undefined) session.narrationPolicy = narrationPolicy ?? undefined
}
