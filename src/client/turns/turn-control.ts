import { cancelCloudTurn } from '@/api/chat/cloud-turns'
import { hasCutOffNotice } from '@/engine/reply/cut-off-notice'
import { CONTINUE_TURN_USER_TEXT } from '@/engine/reply/reply-continuation'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import { loadSession } from '../sessions/required-session'
import { suggestCloudChat } from '../settings/cloud-chat-hints'
import type { SendChatResult } from './send-records'
import type { AbortOutcome } from './turn-registry'

interface ReplyToContinue {
  sessionId: string
  assistantMessageId: string
  reasoningEffort?: string
}

export interface TurnControlMembers {
  continueChat(reply: ReplyToContinue): Promise<SendChatResult>
  /** The turn ends a little later, which the chat stream tells. */
  stopChat(input: { sessionId: string; streamId?: string; reason?: AbortOutcome }): Promise<true>
  /** For a turn that ran while the app was away. */
  _interruptLocalTurnForBackground(sessionId: string): Promise<void>
}

export function turnControlMembers(
  client: Pick<
    MobileClient,
    | 'askUserStore'
    | 'isSessionTurnActive'
    | 'sendChat'
    | '_cloudSubmitAborts'
    | '_cutOffLocalTurn'
    | '_emitCloudTurnSettled'
    | '_getCloudAuth'
    | '_hydrateSessions'
    | '_leaveCloudTurn'
    | '_localTurnOf'
    | '_maybeRepayFreeChatDebt'
    | '_notifySessionUpdated'
    | '_refreshCloudSession'
    | '_sessions'
    | '_stopCloudTurnSubscription'
    | '_subscribeCloudTurn'
    | '_toSessionDetail'
  >,
): TurnControlMembers {
  /** Follows the turn that the server still runs, or has a new one write on. */
  async function continueCloudChat({
    sessionId,
    assistantMessageId,
    reasoningEffort,
  }: ReplyToContinue): Promise<SendChatResult> {
    await client._refreshCloudSession(sessionId)
    const session = await loadSession(client, sessionId)
    const turn = session.activeCloudTurn
    if (turn) {
      const { turnId, streamId, assistantMessageId, lastSeq } = turn
      client._subscribeCloudTurn(sessionId, turnId, streamId, assistantMessageId, lastSeq)
      return { streamId, session: client._toSessionDetail(session), assistantMessageId }
    }
    const replies = session.messages.filter((message) => message.role === 'assistant')
    const reply =
      replies.find((message) => message.id === assistantMessageId) ??
      replies.findLast((message) => hasCutOffNotice(message.content))
    if (!reply || !hasCutOffNotice(reply.content)) {
      throw new Error('No active cloud turn to resume.')
    }
    return client.sendChat({ sessionId, content: CONTINUE_TURN_USER_TEXT, reasoningEffort })
  }

  async function stopCloudChat({ id, activeCloudTurn }: ChatSession): Promise<void> {
    if (activeCloudTurn) {
      const auth = client._getCloudAuth()
      if (auth) {
        await cancelCloudTurn(auth, activeCloudTurn.turnId).catch((error) =>
          console.warn('[CloudChat] cancel failed:', error),
        )
      }
      client._stopCloudTurnSubscription(id)
      client._leaveCloudTurn(id)
      await client._refreshCloudSession(id)
    } else if (!client.isSessionTurnActive(id)) {
      client._emitCloudTurnSettled(id, 'done')
    } else if (client._cloudSubmitAborts.has(id)) {
      client._cloudSubmitAborts.get(id)?.abort()
    } else {
      client._leaveCloudTurn(id)
      client._emitCloudTurnSettled(id, 'stopped')
    }
  }

  return {
    async continueChat(input) {
      const { sessionId, assistantMessageId: continueAssistantMessageId } = input
      const session = await loadSession(client, sessionId)
      return session.cloudChat
        ? continueCloudChat(input)
        : client.sendChat({ sessionId, content: '' }, { continueAssistantMessageId })
    },

    async stopChat({ sessionId, reason }) {
      const session = client._sessions.get(sessionId)
      if (session?.cloudChat) {
        await stopCloudChat(session)
        return true
      }
      client.askUserStore.cancelSession(sessionId)
      const turn = client._localTurnOf(sessionId)
      if (turn) {
        turn.askedOutcome = reason ?? 'stopped'
        turn.abort.abort()
      }
      return true
    },

    async _interruptLocalTurnForBackground(sessionId) {
      const session = client._sessions.get(sessionId)
      if (!session || session.cloudChat) return
      const reason = 'Interrupted when app went to background.'
      if (!client._cutOffLocalTurn(sessionId, 'interrupted', reason)) return
      suggestCloudChat()
      client._notifySessionUpdated(client._toSessionDetail(session))
      client._maybeRepayFreeChatDebt(sessionId)
    },
  }
}
