import type { ChatStreamEvent } from '@/foundation/records/chat-records'
import type { Unsubscribe } from '@/foundation/state/listeners'
import { endReply } from '../local-turn/ended-reply'
import type { MobileClient } from '../mobile-client'

export type AbortOutcome = 'stopped' | 'interrupted'

/** One running local turn. What it ends with an old token does nothing. */
export interface LocalTurnToken {
  sessionId: string
  streamId: string
  abort: AbortController
  /** What a stop asked for; absent while nobody stopped the turn. */
  askedOutcome?: AbortOutcome
}

export interface TurnRegistryMembers {
  isSessionTurnActive(sessionId: string): boolean
  onChatStream(listener: (event: ChatStreamEvent) => void): Unsubscribe
  /** A faulty listener ends the delivery of the event, never the turn that tells it. */
  _emitChatStream(event: ChatStreamEvent): void
  /** Null when a turn already runs in the chat. */
  _enterLocalTurn(sessionId: string, streamId: string): LocalTurnToken | null
  /** False when the turn had ended before. */
  _leaveLocalTurn(token: LocalTurnToken): boolean
  _localTurnOf(sessionId: string): LocalTurnToken | undefined
  /** Whether the turn has ended, so that its work may write, ask and tell nothing more. */
  _isLocalTurnOver(token: LocalTurnToken): boolean
  /**
   * Ends a chat's local turn and its unfinished reply at once, and tells so; the turn's own loop
   * then writes and tells nothing more. False when the chat has no unfinished reply.
   */
  _cutOffLocalTurn(sessionId: string, outcome: AbortOutcome, toolError?: string): boolean
  /** For chats whose turn runs on the server; entering or leaving twice changes nothing. */
  _enterCloudTurn(sessionId: string): void
  _leaveCloudTurn(sessionId: string): void
  /** Stops what the leaving account still has running on this device. */
  _endAccountWork(): Promise<void>
}

export function turnRegistryMembers(
  client: Pick<
    MobileClient,
    | 'askUserStore'
    | 'permissionStore'
    | '_activeTurnSessionIds'
    | '_chatStreamListeners'
    | '_cloudTurnRecoverTimers'
    | '_cloudTurnUnsubscribers'
    | '_finishWriting'
    | '_localTurns'
    | '_persistSessions'
    | '_sessions'
    | '_stopCloudTurnSubscription'
  >,
): TurnRegistryMembers {
  const { _activeTurnSessionIds: activeIds, _localTurns: localTurns } = client

  function emitChatStream(event: ChatStreamEvent): void {
    try {
      client._chatStreamListeners.notify(event)
    } catch (error) {
      console.error('[Chat] A listener of the chat stream failed:', error)
    }
  }

  const isOver = (token: LocalTurnToken) => localTurns.get(token.sessionId) !== token

  function leaveLocalTurn(token: LocalTurnToken): boolean {
    if (isOver(token)) return false
    localTurns.delete(token.sessionId)
    activeIds.delete(token.sessionId)
    return true
  }

  function cutOffLocalTurn(sessionId: string, outcome: AbortOutcome, toolError?: string): boolean {
    const token = localTurns.get(sessionId)
    if (token) {
      leaveLocalTurn(token)
      token.abort.abort()
    }
    const session = client._sessions.get(sessionId)
    const reply = session?.messages.findLast(
      (message) => message.role === 'assistant' && !message.turnOutcome,
    )
    if (!session || !reply) return false
    endReply(session, reply, outcome, toolError)
    client._persistSessions()
    emitChatStream({ type: 'stopped', sessionId, messageId: reply.id })
    return true
  }

  function dismissQuestions(): void {
    for (const { id } of client.permissionStore.getSummary().pendingRequests) {
      client.permissionStore.respond(id, 'deny')
    }
    for (const { sessionId } of client.askUserStore.getSummary().pendingRequests) {
      client.askUserStore.cancelSession(sessionId)
    }
  }

  return {
    isSessionTurnActive: (sessionId) => activeIds.has(sessionId),
    onChatStream: client._chatStreamListeners.add,
    _emitChatStream: emitChatStream,

    _enterLocalTurn(sessionId, streamId) {
      if (activeIds.has(sessionId)) return null
      const token: LocalTurnToken = { sessionId, streamId, abort: new AbortController() }
      activeIds.add(sessionId)
      localTurns.set(sessionId, token)
      return token
    },

    _leaveLocalTurn: leaveLocalTurn,
    _localTurnOf: (sessionId) => localTurns.get(sessionId),
    _isLocalTurnOver: isOver,
    _cutOffLocalTurn: cutOffLocalTurn,

    _enterCloudTurn: (sessionId) => void activeIds.add(sessionId),
    _leaveCloudTurn: (sessionId) => void activeIds.delete(sessionId),

    async _endAccountWork() {
      for (const sessionId of [...localTurns.keys()]) cutOffLocalTurn(sessionId, 'stopped')
      const followed = [client._cloudTurnUnsubscribers, client._cloudTurnRecoverTimers]
      for (const sessionId of followed.flatMap((chats) => [...chats.keys()])) {
        client._stopCloudTurnSubscription(sessionId)
      }
      activeIds.clear()
      dismissQuestions()
      await client._finishWriting()
    },
  }
}
