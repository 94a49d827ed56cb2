import { normalizeEngineTurnEvent } from '@/api/turn-events/turn-events'
import {
  classifyEngineTurnEvent,
  type EngineHostAction,
  mapEngineHostActionToUiStream,
} from '@/api/turn-events/turn-host-actions'
import type { ChatSession, ChatStreamEvent } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import { keepAndShow } from '../sessions/keep-and-show'
import { rebindMessageId } from './message-id-rebind'
import { beginNextMessage, changeReply, errorKindOf } from './reply-changes'

interface ReboundMessageIds {
  sessionId: string
  localAssistantMessageId: string
  serverAssistantMessageId?: string
  localUserMessageId: string
  serverUserMessageId?: string
}

export interface CloudTurnApplyMembers {
  /** Takes an event of a running turn over into the chat's record. */
  _applyCloudTurnEvent(sessionId: string, event: unknown): void
  /** The event as the screens receive it; null for what concerns only the client. */
  _mapCloudTurnEvent(sessionId: string, event: unknown): ChatStreamEvent | null
  /** Gives the messages of an accepted send the server's ids. */
  _rebindCloudTurnMessageIds(ids: ReboundMessageIds): void
}

export function cloudTurnApplyMembers(
  client: Pick<
    MobileClient,
    | 'askUserStore'
    | '_adoptCloudAskUser'
    | '_cloudAgentActivity'
    | '_leaveCloudTurn'
    | '_notifySessionUpdated'
    | '_persistSessions'
    | '_sessions'
    | '_stopCloudTurnSubscription'
    | '_syncServerUpdatedAtAfterLocalTurn'
    | '_toSessionDetail'
  >,
): CloudTurnApplyMembers {
  function changeMessages(session: ChatSession, action: EngineHostAction): void {
    if (action.action === 'ui-assistant-chunk') {
      beginNextMessage(session, action)
      return
    }
    const reply = session.messages.findLast(({ id }) => id === action.messageId)
    if (reply) changeReply(reply, action)
  }

  function followQuestions(session: ChatSession, action: EngineHostAction): void {
    if (action.action === 'ask-user') {
      const turnId = action.turnId || session.activeCloudTurn?.turnId || ''
      client._adoptCloudAskUser(session.id, turnId, action.request)
    } else if (action.action === 'ask-user-resolved') {
      client.askUserStore.clearCloudRequest(action.requestId)
    }
  }

  function endTurn(session: ChatSession): void {
    const activity = client._cloudAgentActivity.get(session.id)
    // Else the agent would still seem to write until the server is next asked what it does.
    if (activity) {
      client._cloudAgentActivity.set(session.id, { ...activity, foregroundTurn: undefined })
    }
    session.activeCloudTurn = undefined
    session.updatedAt = new Date().toISOString()
    client._leaveCloudTurn(session.id)
    client._stopCloudTurnSubscription(session.id)
    client.askUserStore.clearCloudSession(session.id)
    client._persistSessions()
    void client._syncServerUpdatedAtAfterLocalTurn(session.id)
  }

  return {
    _applyCloudTurnEvent(sessionId, raw) {
      const event = normalizeEngineTurnEvent(raw)
      const session = client._sessions.get(sessionId)
      if (!event || !session) return
      const action = classifyEngineTurnEvent(event)
      changeMessages(session, action)
      followQuestions(session, action)
      if (action.action === 'turn-done' || action.action === 'turn-error') endTurn(session)
      else if (session.activeCloudTurn && event.seq !== undefined) {
        session.activeCloudTurn.lastSeq = event.seq
      }
    },

    _mapCloudTurnEvent(sessionId, raw) {
      const event = normalizeEngineTurnEvent(raw)
      if (!event) return null
      const action = classifyEngineTurnEvent(event)
      const { messageId, streamId, turnId } = event
      const told = mapEngineHostActionToUiStream(action, { sessionId, messageId, streamId, turnId })
      return told?.type === 'error' && told.error && action.action === 'turn-error'
        ? { ...told, streamErrorCode: errorKindOf(action) }
        : told
    },

    _rebindCloudTurnMessageIds(ids) {
      const session = client._sessions.get(ids.sessionId)
      if (!session) return
      const serverReplyId = ids.serverAssistantMessageId?.trim() ?? ''
      const serverUserId = ids.serverUserMessageId?.trim() ?? ''
      for (const [localId, serverId] of [
        [ids.localAssistantMessageId, serverReplyId],
        [ids.localUserMessageId, serverUserId],
      ] as const) {
        session.messages = rebindMessageId(session.messages, localId, serverId) ?? session.messages
      }
      const sent = session.messages.find(
        ({ id }) => id === (serverUserId || ids.localUserMessageId),
      )
      if (sent) sent.clientDelivery = undefined
      const turn = session.activeCloudTurn
      if (turn?.assistantMessageId === ids.localAssistantMessageId && serverReplyId) {
        turn.assistantMessageId = serverReplyId
      }
      session.updatedAt = new Date().toISOString()
      keepAndShow(client, session)
    },
  }
}
