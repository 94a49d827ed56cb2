import { parseTooManyImagesError } from '@/api/chat/chat-image-limit'
import type { CloudTurnSubmitResult } from '@/api/chat/cloud-chat-records'
import { loadCloudTranscript } from '@/api/chat/cloud-transcript'
import {
  isTurnConcurrentLimitError,
  isUseFreeChatInsertError,
  TURN_SLOT_RETRY_MS,
} from '@/api/chat/cloud-turns'
import { extractAuthFailure } from '@/api/http/http-result'
import { abortableSleep } from '@/foundation/async/abortable-sleep'
import { errorText } from '@/foundation/async/error-text'
import { untilAborted } from '@/foundation/async/until-aborted'
import { toCloudTurnModelId } from '@/foundation/models/model-choice'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import { refuseUnseenImages } from '../local-turn/unseen-images'
import type { MobileClient } from '../mobile-client'
import { requireServerChat } from '../sessions/cloud-chat-access'
import { keepAndShow } from '../sessions/keep-and-show'
import { requireSession } from '../sessions/required-session'
import type { SendChatOptions, SendChatRequest, SendChatResult } from '../turns/send-records'
import { noteChatProgress } from './chat-progress'
import { loadAtTurnStart } from './load-at-turn-start'
import { CloudChatCancelledError, CloudChatSendFailedError } from './send-errors'
import { type OutgoingMessage, stopTurn, submitMessage } from './submit-message'

export interface CloudSendMembers {
  /** Resolves when the server has the message and the reply is followed. */
  _sendCloudChat(request: SendChatRequest, options?: SendChatOptions): Promise<SendChatResult>
}

interface OptimisticRows {
  user: ChatMessage
  reply: ChatMessage
}

/** A message on its way. */
interface Sending {
  session: ChatSession
  request: SendChatRequest
  message: OutgoingMessage
  abort: AbortController
  /** Shown before the server knows them. An edited message that runs the chat anew has none. */
  rows: OptimisticRows | null
  /** What the screens know the reply by until the server names it. */
  ids: { sessionId: string; messageId: string; streamId: string }
  /** Known once the server has accepted the message. */
  turnId?: string
  /** The user has deleted the chat or signed out. */
  hasLeft(): boolean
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
    | '_scheduleCloudFreeChatInterruptEval'
    | '_sessions'
    | '_stopCloudTurnSubscription'
    | '_subscribeCloudTurn'
    | '_toSessionDetail'
    | '_whenPersisted'
  >,
): CloudSendMembers {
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

  function takeBackRows({ session, rows }: Sending): void {
    if (!rows) return
    session.messages = session.messages.filter((row) => row !== rows.user && row !== rows.reply)
    session.activeCloudTurn = undefined
    keepAndShow(client, session)
  }

  function withdraw(sending: Sending): void {
    takeBackRows(sending)
    client._emitChatStream({ type: 'stopped', ...sending.ids })
  }

  function cancel(sending: Sending): never {
    const { message, turnId } = sending
    if (turnId) void stopTurn(message.auth, turnId)
    withdraw(sending)
    throw new CloudChatCancelledError()
  }

  /** A reply began meanwhile, so the message joins the conversation without one of its own. */
  async function insertInstead(sending: Sending): Promise<SendChatResult> {
    const { session, request, message, ids } = sending
    takeBackRows(sending)
    session.freeChat = true
    const inserted = await client.insertFreeChatMessage({
      sessionId: session.id,
      content: request.content,
      images: request.images,
      modelId: request.modelId,
      quoteMessageId: message.quoteMessageId,
    })
    client._scheduleCloudFreeChatInterruptEval(session.id, message.text)
    client._emitChatStream({ type: 'done', ...ids, turnOutcome: 'interrupted' })
    return { streamId: '', assistantMessageId: '', session: inserted }
  }

  /** The message stays in the chat, to be sent again or deleted. */
  function keepAsFailed({ session, turnId, ids }: Sending, rows: OptimisticRows, cause: unknown) {
    if (!turnId) {
      rows.user.clientDelivery = 'failed'
      session.messages = session.messages.filter((row) => row !== rows.reply)
    }
    session.activeCloudTurn = undefined
    keepAndShow(client, session)
    const error = errorText(cause)
    client._emitChatStream({ type: 'send-failed', ...ids, messageId: rows.user.id, error })
    return new CloudChatSendFailedError(error, { cause })
  }

  async function handleFailure(sending: Sending, error: unknown): Promise<SendChatResult> {
    const { session, message, rows, abort, hasLeft } = sending
    client._cloudSubmitAborts.delete(session.id)
    client._leaveCloudTurn(session.id)
    client._stopCloudTurnSubscription(session.id)
    if (hasLeft()) throw new CloudChatCancelledError()
    if (abort.signal.aborted) return cancel(sending)
    if (rows && isUseFreeChatInsertError(error)) return insertInstead(sending)
    if (rows && parseTooManyImagesError(error)) {
      // It can never be sent like this, so it goes back to where images can be taken out.
      withdraw(sending)
      throw error
    }
    console.warn('[CloudChat] send failed:', {
      error,
      chat: session.id.slice(0, 8),
      images: message.images?.length ?? 0,
      textLength: message.text.length,
    })
    // Sending it again can't help until the user has signed in anew.
    const authFailure = extractAuthFailure(error)
    if (authFailure) client._emitAuthFailure(authFailure)
    throw rows ? keepAsFailed(sending, rows, error) : error
  }

  return {
    async _sendCloudChat(request, options = {}) {
      const sending = begin(request, options)
      try {
        const turn = await submit(sending)
        sending.turnId = turn.turnId
        return await followReply(sending, turn)
      } catch (error) {
        return handleFailure(sending, error)
      }
    },
  }
}

function makeRows(request: SendChatRequest, quoteMessageId?: string): OptimisticRows {
  const createdAt = new Date().toISOString()
  return {
    user: {
      id: crypto.randomUUID(),
      role: 'user',
      content: request.content,
      createdAt,
      ...(request.images?.length && { images: request.images }),
      ...(quoteMessageId && { quoteMessageId }),
      clientDelivery: 'sending',
    },
    reply: { id: crypto.randomUUID(), role: 'assistant', content: '', createdAt },
  }
}
