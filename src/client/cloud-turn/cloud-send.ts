import type { CloudTurnSubmitResult } from '@/api/chat/cloud-chat-records'
import { loadCloudTranscript } from '@/api/chat/cloud-transcript'
import {
  isTurnConcurrentLimitError,
  isUseFreeChatInsertError,
  TURN_SLOT_RETRY_MS,
} from '@/api/chat/cloud-turns'
import { abortableSleep, untilAborted } from '@/foundation/async/until-aborted'
import { toCloudTurnModelId } from '@/foundation/models/model-choice'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { givenIn } from '@/foundation/records/message-reader'
import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import { takenByServer } from '../chats/own-messages'
import type { SessionDetails } from '../chats/session-details'
import type { ChatSync } from '../cloud-chat/chat-sync'
import { requireServerChat } from '../cloud-chat/remote-chat'
import { takeMessages } from '../cloud-chat/transcript-takeover'
import type { Appearance } from '../settings/appearance'
import { markChatProgress, type RunningTurns } from '../turns/running-turns'
import {
  type FreeChat,
  refuseUnseenImages,
  type SendChat,
  type SendChatOptions,
  type SendChatRequest,
  type SendChatResult,
} from '../turns/send-chat'
import { loadAtTurnStart } from './load-at-turn-start'
import { sendRecovery } from './send-recovery'
import { CloudChatCancelledError, makeRows, type Sending, submitMessage } from './sending'
import type { TurnStops } from './turn-stops'

interface CloudSendParts {
  account: Account
  appearance: Appearance
  chats: ChatBook
  details: SessionDetails
  turns: RunningTurns
  sync: ChatSync
  freeChat: FreeChat
  stops: Pick<TurnStops, 'stop'>
}

/** Resolves when the server has the message and the reply is followed. */
export function cloudSend(parts: CloudSendParts): SendChat {
  const { account, appearance, chats, details, turns, sync, freeChat, stops } = parts
  const { recover } = sendRecovery(parts)

  /** Refuses what can't be sent, before anything changes. */
  function check(request: SendChatRequest, options: SendChatOptions) {
    const chat = chats.require(request.sessionId)
    const { auth, serverSessionId } = requireServerChat(account, chat)
    const given = givenIn(request)
    const content = given.content.trim()
    const rewindFromMessageId = nonEmptyTrimmed(options.rewindFromMessageId)
    if (!content && !given.images && !rewindFromMessageId) {
      throw new Error('A message is required.')
    }
    refuseUnseenImages(account.models, request)
    if (turns.isRunning(chat.id)) {
      throw new Error('A response is already in progress for this chat.')
    }
    const message = { ...given, content, auth, serverSessionId, rewindFromMessageId }
    return { chat, given, message }
  }

  /** The model that answers; the chat remembers the choice. */
  function chooseModel(chat: ChatSession, requested?: string): string {
    const wanted = requested || chat.modelId
    const modelId = chat.modelSelection === false ? 'auto' : toCloudTurnModelId(wanted)
    chat.modelId = modelId === 'auto' ? 'auto' : wanted
    return modelId
  }

  function begin(request: SendChatRequest, options: SendChatOptions): Sending {
    const { chat, given, message } = check(request, options)
    const isRewind = message.rewindFromMessageId !== undefined
    const [user, reply] = isRewind ? [] : makeRows(chat, given)
    const replyId = reply?.id ?? ''
    const progress = markChatProgress(parts, chat.id)
    const sending: Sending = {
      chat,
      request,
      message: {
        ...message,
        modelId: chooseModel(chat, request.modelId),
        reasoningEffort: request.reasoningEffort,
        quoteMessageId: isRewind ? undefined : given.quoteMessageId,
        locale: appearance.locale(),
      },
      abort: new AbortController(),
      rows: user ? { userId: user.id, replyId } : null,
      ids: { sessionId: chat.id, messageId: replyId, streamId: replyId },
      hasLeft: () => progress() === 'gone',
    }
    turns.submissions.set(chat.id, sending.abort)
    turns.enterCloud(chat.id)
    if (user && reply) {
      chats.change(chat, { messages: [...chat.messages, user, reply], updatedAt: user.createdAt })
      // Until the server has the message, it stands on this device only.
      void chats.whenSaved()
      turns.tell({ type: 'session-preparing', ...sending.ids })
    }
    return sending
  }

  /** Whether the server has the message already: browsers repeat a request whose connection broke. */
  async function isTaken({ chat, message, rows }: Sending): Promise<boolean> {
    const { auth, serverSessionId } = message
    const load = await loadCloudTranscript(auth, serverSessionId, chat.cloudTranscript)
    const asLoaded = { ...chat }
    takeMessages(asLoaded, load)
    return !asLoaded.messages.some(({ id }) => id === rows?.userId)
  }

  /**
   * Tries again while the account has too many replies running. Null when the message is in the chat
   * without a reply of its own for now, or its reply is not known by name.
   */
  async function submit(sending: Sending) {
    const { chat, message, abort, rows, ids, hasLeft } = sending
    for (let refusals = 0; ; refusals++) {
      if (abort.signal.aborted) throw new CloudChatCancelledError()
      try {
        return await submitMessage(message, abort.signal)
      } catch (error) {
        const isToJoin = isUseFreeChatInsertError(error)
        if (!rows || !(isToJoin || isTurnConcurrentLimitError(error))) throw error
        const isRepeat = await isTaken(sending)
        if (hasLeft()) throw new CloudChatCancelledError()
        if (isRepeat) return null
        const row = chat.messages.find(({ id }) => id === rows.userId)
        if (row && isToJoin) {
          chat.freeChat = true
          await freeChat.join(chat, row)
          return null
        }
      }
      if (refusals === 0) turns.tell({ type: 'turn-slot-wait', ...ids, content: message.content })
      await abortableSleep(TURN_SLOT_RETRY_MS, abort.signal).catch(() => {
        throw new CloudChatCancelledError()
      })
      if (hasLeft()) throw new CloudChatCancelledError()
    }
  }

  /** Gives the messages of an accepted send the server's ids. */
  function rebind(sending: Sending, turn: CloudTurnSubmitResult): void {
    const { chat, rows } = sending
    sending.turn = turn
    if (!rows) return
    const userId = turn.userMessageId?.trim() || rows.userId
    const replyId = turn.assistantMessageId?.trim() || rows.replyId
    let { messages } = chat
    messages = rebindMessageId(messages, rows.replyId, replyId) ?? messages
    messages = rebindMessageId(messages, rows.userId, userId) ?? messages
    sending.rows = { userId, replyId }
    chats.change(chat, {
      messages: messages.map((message) =>
        message.id === userId ? { ...message, ...takenByServer(chat) } : message,
      ),
      updatedAt: new Date().toISOString(),
    })
    // An app that ends now must not come back with a message that failed.
    void chats.whenSaved()
  }

  /** The message is in the chat, without a reply of its own for now. */
  async function followOthers(sending: Sending): Promise<SendChatResult> {
    const { chat, message, abort, ids } = sending
    const { id } = chat
    turns.submissions.delete(id)
    turns.leaveCloud(id)
    chats.change(chat, { messages: chat.messages.filter((row) => row.id !== ids.messageId) })
    await sync.refresh(id)
    if (abort.signal.aborted && chat.activeCloudTurn) void stops.stop(chat, chat.activeCloudTurn)
    freeChat.evaluateSoon(chat, message.content)
    turns.tell({ type: 'done', ...ids, turnOutcome: 'interrupted' })
    return { streamId: '', assistantMessageId: '', session: details.of(chat) }
  }

  async function followReply(
    sending: Sending,
    turn: CloudTurnSubmitResult,
  ): Promise<SendChatResult> {
    const { chat, message, abort, rows, ids, hasLeft } = sending
    const { id, cloudTranscript } = chat
    const { auth, serverSessionId } = message
    const { signal } = abort
    signal.throwIfAborted()
    const loading = loadCloudTranscript(auth, serverSessionId, cloudTranscript, { signal })
    const load = await untilAborted(loading, signal).catch((error) => {
      // The stream tells the whole reply, and the next look at the chat the rest. Only an edit can't
      // do without: what it has removed still stands here.
      if (signal.aborted || !rows) throw error
    })
    if (hasLeft()) throw new CloudChatCancelledError()
    const { turnId, streamId } = turn
    const assistantMessageId = turn.assistantMessageId || ids.messageId
    // Before the transcript names the turn, so that its stream is known by the name it has here.
    chat.activeCloudTurn = { turnId, streamId, assistantMessageId, lastSeq: 0 }
    if (load) sync.apply(id, loadAtTurnStart(load, turn, cloudTranscript))
    else chats.change(chat, {})
    void chats.whenSaved()
    turns.submissions.delete(id)
    turns.tell({
      type: 'session-preparing',
      sessionId: id,
      messageId: assistantMessageId,
      streamId,
    })
    return { streamId, assistantMessageId, session: details.of(chat) }
  }

  async function send(sending: Sending): Promise<SendChatResult> {
    try {
      await sending.request.whenKept
      const turn = await submit(sending)
      if (!turn) return await followOthers(sending)
      rebind(sending, turn)
      return await followReply(sending, turn)
    } catch (error) {
      return recover(sending, error)
    }
  }

  /** Signing out takes a while, and the chats stay until its end. */
  async function whenGone(chat: ChatSession): Promise<void> {
    if (!chats.has(chat)) return
    await new Promise<void>((resolve) => {
      const stopListening = chats.onLoaded(() => {
        stopListening()
        resolve()
      })
    })
  }

  return async (request, options = {}) => {
    const sending = begin(request, options)
    const { chat, hasLeft } = sending
    try {
      return await turns.sendInOrder(chat.id, () => send(sending))
    } catch (error) {
      // Before, the screen would take the words back though the server may have them.
      if (hasLeft()) await whenGone(chat)
      throw error
    }
  }
}

/**
 * Gives a message that was made on this device the id under which the server took it. Null when
 * the server's message stands in the list already and says something.
 */
function rebindMessageId(
  messages: ChatMessage[],
  localId: string,
  serverId: string,
): ChatMessage[] | null {
  if (!serverId || localId === serverId || !messages.some(({ id }) => id === localId)) return null
  const sameOnServer = messages.find(({ id }) => id === serverId)
  if (sameOnServer && (sameOnServer.content || sameOnServer.toolExecutions?.length)) return null

  const rebound = (id: string) => (id === localId ? serverId : id)
  return messages.flatMap((message) => {
    if (message === sameOnServer) return []
    const { id, replyToMessageIds } = message
    if (id !== localId && !replyToMessageIds?.includes(localId)) return message
    return {
      ...message,
      id: rebound(id),
      ...(replyToMessageIds && { replyToMessageIds: replyToMessageIds.map(rebound) }),
    }
  })
}
