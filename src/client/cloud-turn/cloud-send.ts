import type { CloudTurnSubmitResult } from '@/api/chat/cloud-chat-records'
import { loadCloudTranscript } from '@/api/chat/cloud-transcript'
import { isTurnConcurrentLimitError, TURN_SLOT_RETRY_MS } from '@/api/chat/cloud-turns'
import { abortableSleep } from '@/foundation/async/abortable-sleep'
import { untilAborted } from '@/foundation/async/until-aborted'
import { toCloudTurnModelId } from '@/foundation/models/model-choice'
import type { ChatSession } from '@/foundation/records/chat-records'
import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import { refuseUnseenImages } from '../local-turn/unseen-images'
import type { MobileClient } from '../mobile-client'
import { requireServerChat } from '../sessions/cloud-chat-access'
import { keepAndShow } from '../sessions/keep-and-show'
import { requireSession } from '../sessions/required-session'
import type { SendChatOptions, SendChatRequest, SendChatResult } from '../turns/send-records'
import { noteChatProgress } from './chat-progress'
import { loadAtTurnStart } from './load-at-turn-start'
import { CloudChatCancelledError } from './send-errors'
import { sendRecovery } from './send-recovery'
import { makeRows, type Sending } from './sending'
import { submitMessage } from './submit-message'

export interface CloudSendMembers {
  /** Resolves when the server has the message and the reply is followed. */
  _sendCloudChat(request: SendChatRequest, options?: SendChatOptions): Promise<SendChatResult>
}

export function cloudSendMembers(
  client: Pick<
    MobileClient,
    | 'accountEpoch'
    | 'getAvailableModels'
    | 'getResolvedLocale'
    | 'insertFreeChatMessage'
    | '_activeTurnSessionIds'
    | '_applyCloudSync'
    | '_cloudSubmitAborts'
    | '_emitAuthFailure'
    | '_emitChatStream'
    | '_enterCloudTurn'
    | '_getCloudAuth'
    | '_leaveCloudTurn'
    | '_notifySessionUpdated'
    | '_persistSessions'
    | '_rebindCloudTurnMessageIds'
    | '_refreshCloudSession'
    | '_scheduleCloudFreeChatInterruptEval'
    | '_sessions'
    | '_stopCloudTurnSubscription'
    | '_subscribeCloudTurn'
    | '_toSessionDetail'
    | '_whenPersisted'
  >,
): CloudSendMembers {
  const { recover } = sendRecovery(client)

  /** Refuses what can't be sent, before anything changes. */
  function check(request: SendChatRequest, options: SendChatOptions) {
    const session = requireSession(client, request.sessionId)
    const { auth, serverSessionId } = requireServerChat(client, session)
    const text = request.content.trim()
    const images = request.images ?? []
    const rewindFromMessageId = nonEmptyTrimmed(options.rewindFromMessageId)
    if (!text && images.length === 0 && !rewindFromMessageId) {
      throw new Error('A message is required.')
    }
    refuseUnseenImages(client.getAvailableModels(), request)
    if (client._activeTurnSessionIds.has(session.id)) {
      throw new Error('A response is already in progress for this chat.')
    }
    return { session, message: { auth, serverSessionId, text, images, rewindFromMessageId } }
  }

  /** The model that answers; the chat remembers the choice. */
  function chooseModel(session: ChatSession, requested?: string): string {
    const wanted = requested || session.modelId
    const modelId = session.modelSelection === false ? 'auto' : toCloudTurnModelId(wanted)
    session.modelId = modelId === 'auto' ? 'auto' : wanted
    return modelId
  }

  function begin(request: SendChatRequest, options: SendChatOptions): Sending {
    const { session, message } = check(request, options)
    const isRewind = message.rewindFromMessageId !== undefined
    const quoteMessageId = isRewind ? undefined : nonEmptyTrimmed(request.quoteMessageId)
    const rows = isRewind ? null : makeRows(request, quoteMessageId)
    const replyId = rows?.reply.id ?? ''
    const progress = noteChatProgress(client, session.id)
    const sending: Sending = {
      session,
      request,
      message: {
        ...message,
        modelId: chooseModel(session, request.modelId),
        reasoningEffort: request.reasoningEffort,
        quoteMessageId,
        locale: client.getResolvedLocale(),
      },
      abort: new AbortController(),
      rows,
      ids: { sessionId: session.id, messageId: replyId, streamId: replyId },
      hasLeft: () => progress() === 'gone',
    }
    client._cloudSubmitAborts.set(session.id, sending.abort)
    client._enterCloudTurn(session.id)
    if (rows) {
      session.messages = [...session.messages, rows.user, rows.reply]
      session.updatedAt = rows.user.createdAt
      keepAndShow(client, session)
      // Until the server has the message, it stands on this device only.
      void client._whenPersisted()
      client._emitChatStream({ type: 'session-preparing', ...sending.ids })
    }
    return sending
  }

  /** Tries again while the account has too many replies running. */
  async function submit({ message, abort, rows, ids, hasLeft }: Sending) {
    for (let refusals = 0; ; refusals++) {
      try {
        return await submitMessage(message, abort.signal)
      } catch (error) {
        if (!rows || !isTurnConcurrentLimitError(error)) throw error
      }
      if (refusals === 0) {
        client._emitChatStream({ type: 'turn-slot-wait', ...ids, content: message.text })
      }
      await abortableSleep(TURN_SLOT_RETRY_MS, abort.signal)
      if (hasLeft()) throw new CloudChatCancelledError()
    }
  }

  async function followReply(
    { session, message, abort, rows, ids, hasLeft }: Sending,
    turn: CloudTurnSubmitResult,
  ): Promise<SendChatResult> {
    const { id, cloudTranscript } = session
    const { auth, serverSessionId } = message
    const { signal } = abort
    if (rows) {
      client._rebindCloudTurnMessageIds({
        sessionId: id,
        localAssistantMessageId: rows.reply.id,
        serverAssistantMessageId: turn.assistantMessageId,
        localUserMessageId: rows.user.id,
        serverUserMessageId: turn.userMessageId,
      })
    }
    const loading = loadCloudTranscript(auth, serverSessionId, cloudTranscript, { signal })
    const load = await untilAborted(loading, signal)
    if (hasLeft()) throw new CloudChatCancelledError()
    client._applyCloudSync(id, loadAtTurnStart(load, turn, cloudTranscript))

    const { turnId, streamId } = turn
    const assistantMessageId = turn.assistantMessageId || ids.messageId
    client._subscribeCloudTurn(id, turnId, streamId, assistantMessageId, 0)
    client._cloudSubmitAborts.delete(id)
    client._emitChatStream({
      type: 'session-preparing',
      sessionId: id,
      messageId: assistantMessageId,
      streamId,
    })
    return { streamId, assistantMessageId, session: client._toSessionDetail(session) }
  }

  return {
    async _sendCloudChat(request, options = {}) {
      const sending = begin(request, options)
      try {
        const turn = await submit(sending)
        sending.turnId = turn.turnId
        return await followReply(sending, turn)
      } catch (error) {
        return recover(sending, error)
      }
    },
  }
}
