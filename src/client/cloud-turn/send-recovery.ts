import type { CloudTurnSubmitResult } from '@/api/chat/cloud-chat-records'
import { parseTooManyImagesError } from '@/api/chat/image-limit'
import { errorText } from '@/foundation/async/error-text'
import type { ChatMessage } from '@/foundation/records/chat-records'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import type { SessionDetails } from '../chats/session-details'
import type { ChatSync } from '../cloud-chat/chat-sync'
import { isConnectionFailure } from '../cloud-chat/remote-chat'
import type { RunningTurns } from '../turns/running-turns'
import type { SendChatResult } from '../turns/send-chat'
import { CloudChatCancelledError, CloudChatSendFailedError, type Sending } from './sending'
import type { TurnStops } from './turn-stops'

/** What becomes of a message that the server has not taken, or whose reply could not be followed. */
export function sendRecovery({
  account,
  chats,
  details,
  turns,
  sync,
  stops,
}: {
  account: Account
  chats: ChatBook
  details: SessionDetails
  turns: RunningTurns
  sync: ChatSync
  stops: Pick<TurnStops, 'stop'>
}) {
  function takeBackRows({ chat, rows }: Sending): void {
    if (!rows) return
    const messages = chat.messages.filter(({ id }) => id !== rows.userId && id !== rows.replyId)
    chats.change(chat, { messages, activeCloudTurn: undefined })
  }

  function withdraw(sending: Sending): void {
    takeBackRows(sending)
    turns.tell({ type: 'stopped', ...sending.ids })
  }

  /** The message stays in the chat. */
  function stopReply({ chat, ids }: Sending, turn: CloudTurnSubmitResult): SendChatResult {
    const { turnId, streamId } = turn
    const assistantMessageId = turn.assistantMessageId || ids.messageId
    void stops.stop(chat, { turnId, streamId, assistantMessageId, lastSeq: 0 })
    turns.tell({ type: 'stopped', sessionId: chat.id, messageId: assistantMessageId, streamId })
    return { streamId, assistantMessageId, session: details.of(chat) }
  }

  function stop(sending: Sending, error: unknown): SendChatResult {
    const { turn, rows } = sending
    if (turn) return stopReply(sending, turn)
    const isWithdrawn = error instanceof CloudChatCancelledError || !isConnectionFailure(error)
    // Without an answer nobody knows whether the server has the message.
    if (rows && !isWithdrawn) throw keepAsFailed(sending, rows, error)
    withdraw(sending)
    throw new CloudChatCancelledError()
  }

  /** The message stays in the chat, to be sent again or deleted. */
  function keepAsFailed(
    { chat, turn, ids }: Sending,
    { userId, replyId }: NonNullable<Sending['rows']>,
    cause: unknown,
  ) {
    const messages = chat.messages
      .filter(({ id }) => id !== replyId)
      .map((message) =>
        message.id === userId ? { ...message, clientDelivery: 'failed' as const } : message,
      )
    chats.change(chat, { activeCloudTurn: undefined, ...(!turn && { messages }) })
    const error = errorText(cause)
    turns.tell({ type: 'send-failed', ...ids, messageId: userId, error })
    return new CloudChatSendFailedError(error, { cause })
  }

  /**
   * An edited message has no row of its own that could stay in the chat as failed. Whether the server
   * has it, the old one tells, which goes in the same write: also after a refusal, for that may have
   * met a repeat of the request.
   */
  async function findEdit({ chat, message }: Sending): Promise<SendChatResult | null> {
    const knownIds = new Set(chat.messages.map(({ id }) => id))
    // Until this is known, no other message may go out.
    turns.enterCloud(chat.id)
    const outcome = await sync.refresh(chat.id)
    const turn = chat.activeCloudTurn
    if (!turn) turns.leaveCloud(chat.id)
    const isNew = ({ id, role, content }: ChatMessage) =>
      role === 'user' && !knownIds.has(id) && content.trim() === message.content
    const isThere =
      chat.messages.some(isNew) &&
      !chat.messages.some(({ id }) => id === message.rewindFromMessageId)
    const reply = chat.messages.findLast(({ role }) => role === 'assistant')
    if (outcome !== 'ok' || !isThere || !reply) return null
    return {
      streamId: turn?.streamId ?? '',
      assistantMessageId: reply.id,
      session: details.of(chat),
    }
  }

  /** Throws what the sender is to know, unless the message got into the chat in another way. */
  async function recover(sending: Sending, error: unknown): Promise<SendChatResult> {
    const { chat, message, rows, turn, abort, hasLeft } = sending
    turns.submissions.delete(chat.id)
    turns.leaveCloud(chat.id)
    if (hasLeft()) throw new CloudChatCancelledError()
    if (abort.signal.aborted) return stop(sending, error)
    if (rows && parseTooManyImagesError(error)) {
      // It can never be sent like this, so it goes back to where images can be taken out.
      withdraw(sending)
      throw error
    }
    console.warn('[CloudChat] send failed:', {
      error,
      chat: chat.id.slice(0, 8),
      images: message.images?.length ?? 0,
      textLength: message.content.length,
    })
    // Sending it again can't help until the user has signed in anew.
    account.recordRefusal(error)
    if (rows) throw keepAsFailed(sending, rows, error)
    const edit = await findEdit(sending)
    if (hasLeft()) throw new CloudChatCancelledError()
    if (edit) return edit
    throw turn ? new CloudChatSendFailedError(errorText(error), { cause: error }) : error
  }

  return { recover }
}
