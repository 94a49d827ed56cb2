import { parseTooManyImagesError } from '@/api/chat/chat-image-limit'
import { isUseFreeChatInsertError } from '@/api/chat/cloud-turns'
import { extractAuthFailure } from '@/api/http/http-result'
import { errorText } from '@/foundation/async/error-text'
import type { MobileClient } from '../mobile-client'
import { keepAndShow } from '../sessions/keep-and-show'
import type { SendChatResult } from '../turns/send-records'
import { hasArrived } from './lost-answer'
import { CloudChatCancelledError, CloudChatSendFailedError } from './send-errors'
import type { OptimisticRows, Sending } from './sending'
import { stopTurn } from './submit-message'

/** What becomes of a message that the server has not taken, or whose reply could not be followed. */
export function sendRecovery(
  client: Pick<
    MobileClient,
    | 'insertFreeChatMessage'
    | '_cloudSubmitAborts'
    | '_emitAuthFailure'
    | '_emitChatStream'
    | '_enterCloudTurn'
    | '_leaveCloudTurn'
    | '_notifySessionUpdated'
    | '_persistSessions'
    | '_refreshCloudSession'
    | '_scheduleCloudFreeChatInterruptEval'
    | '_stopCloudTurnSubscription'
    | '_toSessionDetail'
  >,
) {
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

  /** An edited message has no row of its own that could stay in the chat as failed. */
  async function findEdit(sending: Sending, error: unknown): Promise<SendChatResult | null> {
    const { session, message } = sending
    // Until this is known, no other message may go out.
    client._enterCloudTurn(session.id)
    const { text } = message
    const isThere = await hasArrived(client, session, { text, before: session.messages, error })
    const turn = session.activeCloudTurn
    if (!turn) client._leaveCloudTurn(session.id)
    const reply = session.messages.findLast(({ role }) => role === 'assistant')
    if (!isThere || !reply) return null
    return {
      streamId: turn?.streamId ?? '',
      assistantMessageId: reply.id,
      session: client._toSessionDetail(session),
    }
  }

  /** Throws what the sender is to know, unless the message got into the chat in another way. */
  async function recover(sending: Sending, error: unknown): Promise<SendChatResult> {
    const { session, message, rows, turnId, abort, hasLeft } = sending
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
    if (rows) throw keepAsFailed(sending, rows, error)
    const edit = await findEdit(sending, error)
    if (hasLeft()) throw new CloudChatCancelledError()
    if (edit) return edit
    throw turnId ? new CloudChatSendFailedError(errorText(error), { cause: error }) : error
  }

  return { recover }
}
