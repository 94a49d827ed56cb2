import { toChatStreamEvent } from '@/api/turn-events/chat-stream-event'
import { type EngineTurnEvent, isTerminalEngineTurnEvent } from '@/api/turn-events/turn-events'
import { writeReplies } from '@/engine/reply/reply-writing'
import type { ChatSession, ChatStreamEvent } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import { keepAndShow } from '../sessions/keep-and-show'
import { rebindMessageId } from './message-id-rebind'

interface ReboundMessageIds {
  sessionId: string
  localAssistantMessageId: string
  serverAssistantMessageId?: string
  localUserMessageId: string
  serverUserMessageId?: string
}

export interface CloudTurnApplyMembers {
  /**
   * Takes an event of a running turn over into the chat's record. Gives what the screens are to be
   * told; null for what concerns only the client.
   */
  _applyCloudTurnEvent(sessionId: string, event: EngineTurnEvent): ChatStreamEvent | null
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
  function followQuestions(session: ChatSession, event: EngineTurnEvent): void {
    if (event.type === 'ask-user') {
      const turnId = event.turnId || session.activeCloudTurn?.turnId || ''
      client._adoptCloudAskUser(session.id, turnId, event.request)
    } else if (event.type === 'ask-user-resolved') {
      client.askUserStore.clearCloudRequest(event.requestId)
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
    _applyCloudTurnEvent(sessionId, event) {
      const told = toChatStreamEvent(event, sessionId)
      const session = client._sessions.get(sessionId)
      if (!session) return told
      if (told) session.messages = writeReplies(session.messages, told)
      followQuestions(session, event)
      const turn = session.activeCloudTurn
      if (isTerminalEngineTurnEvent(event)) endTurn(session)
      else if (turn) {
        if (event.type === 'assistant-chunk') turn.assistantMessageId = event.messageId
        turn.lastSeq = event.seq ?? turn.lastSeq
      }
      return told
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
