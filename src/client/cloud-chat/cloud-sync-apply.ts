import type { CloudActiveTurn, CloudChatMessage } from '@/api/chat/cloud-chat-records'
import { requireSessionDetail } from '@/api/chat/cloud-sessions'
import type { CloudTranscriptLoad } from '@/api/chat/cloud-transcript'
import { lastAssistantModelId, resolveCloudModel } from '@/foundation/models/model-choice'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import { keepAndShow } from '../sessions/keep-and-show'
import { storedModelId } from './server-marks'
import { messageOfServer } from './server-message'
import { hasNews, isStreamAhead, takeMessages, takeSessionFields } from './transcript-takeover'

export interface CloudSyncApplyMembers {
  _mapServerChatMessage(row: CloudChatMessage, local?: ChatMessage): ChatMessage
  /**
   * Brings the chat's record in line with the server. Whoever calls this for a chat with a running
   * turn then follows the turn from the record's `lastSeq`.
   */
  _applyCloudSync(sessionId: string, load: CloudTranscriptLoad): void
}

export function cloudSyncApplyMembers(
  client: Pick<
    MobileClient,
    | 'askUserStore'
    | 'getAvailableModels'
    | '_activeTurnSessionIds'
    | '_adoptCloudAskUser'
    | '_emitCloudTurnSettled'
    | '_enterCloudTurn'
    | '_leaveCloudTurn'
    | '_notifySessionUpdated'
    | '_persistSessions'
    | '_rememberCloudActivity'
    | '_sessions'
    | '_stopCloudTurnSubscription'
    | '_toSessionDetail'
  >,
): CloudSyncApplyMembers {
  function takeTurn(session: ChatSession, turn: CloudActiveTurn): void {
    const { id, activeCloudTurn: followed } = session
    client._enterCloudTurn(id)
    if (isStreamAhead(session, turn)) return
    session.activeCloudTurn = {
      turnId: turn.turnId,
      streamId: followed?.turnId === turn.turnId ? followed.streamId : turn.turnId,
      assistantMessageId: turn.assistantMessageId,
      lastSeq: turn.lastEventSeq,
    }
    if (turn.pendingAskUser) client._adoptCloudAskUser(id, turn.turnId, turn.pendingAskUser)
    else client.askUserStore.clearCloudSession(id)
  }

  function settleTurn(session: ChatSession): void {
    const { id, activeCloudTurn: followed } = session
    const wasRunning = followed !== undefined || client._activeTurnSessionIds.has(id)
    session.activeCloudTurn = undefined
    client._leaveCloudTurn(id)
    client._stopCloudTurnSubscription(id)
    client.askUserStore.clearCloudSession(id)
    if (!wasRunning) return
    client._emitCloudTurnSettled(id, 'done', {
      messageId: followed?.assistantMessageId,
      streamId: followed?.streamId,
    })
  }

  function resolveModel(session: ChatSession): void {
    const models = client.getAvailableModels().map(({ name }) => ({ id: name }))
    const modelId = resolveCloudModel(models, session.modelId, {
      routedModelId: lastAssistantModelId(session.messages),
    })
    if (modelId) session.modelId = storedModelId(modelId)
  }

  return {
    _mapServerChatMessage: messageOfServer,

    _applyCloudSync(sessionId, load) {
      const session = client._sessions.get(sessionId)
      if (!session) return
      const { detail } = load
      requireSessionDetail(detail)
      const isStreaming = client._activeTurnSessionIds.has(sessionId)
      const takesMessages = !isStreaming || hasNews(session, load)
      takeSessionFields(session, detail)
      if (takesMessages) takeMessages(session, load)
      if (detail.activeTurn) takeTurn(session, detail.activeTurn)
      else settleTurn(session)
      client._rememberCloudActivity(sessionId, detail.agentActivity)
      resolveModel(session)
      keepAndShow(client, session)
    },
  }
}
