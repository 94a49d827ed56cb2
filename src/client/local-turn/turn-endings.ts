import { classifyModelError, isFirstUserTurn } from '@/api/model-errors/model-error-kinds'
import { turnFailureMessage } from '@/api/model-errors/model-error-messages'
import { closeThinkingBeforeNotice } from '@/engine/reply/cut-off-notice'
import type { TurnOutcome } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import { ModelCallError } from '../model-call/model-call-error'
import { endReply } from './ended-reply'
import type { LocalTurn } from './turn-records'

/** The last words of a local turn. A turn that was cut off from outside has had them already. */
export function turnEndings(
  client: Pick<
    MobileClient,
    '_emitChatStream' | '_isLocalTurnOver' | '_persistSessions' | '_sessions' | '_whenPersisted'
  >,
) {
  const idsOf = ({ token, reply }: LocalTurn) => ({
    sessionId: token.sessionId,
    messageId: reply.id,
    streamId: token.streamId,
  })

  function end({ token, reply }: LocalTurn, outcome: TurnOutcome): void {
    const session = client._sessions.get(token.sessionId)
    if (session) endReply(session, reply, outcome)
    // The reply exists nowhere else, and the user may close the app as soon as it is read.
    client._persistSessions()
    void client._whenPersisted()
  }

  return {
    complete(turn: LocalTurn): void {
      if (client._isLocalTurnOver(turn.token)) return
      const { reply, wireModelId } = turn
      reply.content = closeThinkingBeforeNotice(reply.content)
      delete reply.streamError
      delete reply.streamErrorCode
      end(turn, 'complete')
      const { consumedCredits, modelId = wireModelId, finishTime } = reply
      client._emitChatStream({ type: 'done', ...idsOf(turn), consumedCredits, modelId, finishTime })
    },

    stopped(turn: LocalTurn): void {
      if (client._isLocalTurnOver(turn.token)) return
      const turnOutcome = turn.token.askedOutcome ?? 'stopped'
      end(turn, turnOutcome)
      client._emitChatStream({ type: 'stopped', ...idsOf(turn), turnOutcome })
    },

    failed(turn: LocalTurn, failure: unknown): void {
      if (client._isLocalTurnOver(turn.token)) return
      const { reply, token } = turn
      const text = failure instanceof Error ? failure.message : 'Unknown error'
      const context = failure instanceof ModelCallError ? failure.context : {}
      const messages = client._sessions.get(token.sessionId)?.messages ?? []
      const error = turnFailureMessage(text, {
        ...context,
        isFirstUserTurn: isFirstUserTurn(messages),
      })
      const streamErrorCode = classifyModelError(error, context.httpStatus, context)
      Object.assign(reply, { streamError: error, streamErrorCode })
      end(turn, 'error')
      client._emitChatStream({ type: 'error', ...idsOf(turn), error, streamErrorCode })
    },
  }
}
