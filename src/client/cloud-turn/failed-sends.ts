import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { givenIn } from '@/foundation/records/message-reader'
import type { ChatBook } from '../chats/chat-book'
import type { SessionDetails } from '../chats/session-details'
import type { SessionDetail } from '../chats/session-records'
import type { ChatSync, CloudRefreshOutcome } from '../cloud-chat/chat-sync'
import type { RunningTurns } from '../turns/running-turns'
import type { FreeChat, SendChat, SendChatResult } from '../turns/send-chat'
import { CloudChatCancelledError, CloudChatSendFailedError } from './sending'
import type { TurnStops } from './turn-stops'

/** A message that was on its way into a chat when the app ended. */
export interface SentWords {
  text: string
  sentAt: string
  /** Absent while its chat was being made. */
  sessionId?: string
  /** The message of the chat that it follows. */
  afterId?: string
  /** The message whose place it takes. */
  editedId?: string
}

/** Between two looks whether another message is still on its way. */
const LOOK_MS = 100

const pause = () => new Promise((resolve) => setTimeout(resolve, LOOK_MS))

/** What the user can do with a message that never reached the server. */
export interface FailedSendMembers {
  deleteFailedSend(sessionId: string, messageId: string): Promise<SessionDetail>
  /**
   * A new message takes the failed one's place; it stays when there is none. When the server proves
   * to have the message, it is not sent again, nor as long as nobody can tell.
   */
  resendFailedSend(sessionId: string, messageId: string): Promise<SendChatResult>
  /**
   * Whether the message is in its chat. A cloud chat shows it as failed until the server proves to
   * have it; not so an edit, which would be sent again to another place.
   */
  takeUnsent(words: SentWords): Promise<boolean>
}

export function failedSendMembers({
  chats,
  details,
  turns,
  sync,
  stops,
  freeChat,
  sendChat,
}: {
  chats: ChatBook
  details: SessionDetails
  turns: RunningTurns
  sync: Pick<ChatSync, 'refresh'>
  stops: Pick<TurnStops, 'stop'>
  freeChat: FreeChat
  sendChat: SendChat
}): FailedSendMembers {
  function findFailed(sessionId: string, messageId: string, refusal: string) {
    const chat = chats.get(sessionId)
    if (!chat) throw new Error('Session not found.')
    const message = chat.messages.find(({ id }) => id === messageId)
    if (message?.role !== 'user' || message.clientDelivery !== 'failed') throw new Error(refusal)
    return { chat, message }
  }

  const show = (chat: ChatSession, messages: ChatMessage[]) =>
    chats.change(chat, { messages, updatedAt: new Date().toISOString() })

  const without = ({ messages }: ChatSession, messageId: string) =>
    messages.filter(({ id }) => id !== messageId)

  /** Its reply may be running or long over, which the screen that waits for it must hear. */
  function resultOfDelivered(chat: ChatSession): SendChatResult {
    const { streamId = '', assistantMessageId = '' } = chat.activeCloudTurn ?? {}
    if (!turns.isRunning(chat.id)) turns.tellSettled(chat, 'done')
    return { streamId, assistantMessageId, session: details.of(chat) }
  }

  function refuseWhileReplying(chat: ChatSession): void {
    if (!turns.isRunning(chat.id) || freeChat.isOn(chat)) return
    throw new Error('A response is already in progress for this chat.')
  }

  /**
   * Loads the chat, once no other message is on its way. Says whether the user has pressed stop
   * meanwhile.
   */
  async function refresh(sessionId: string): Promise<{ isStopped: boolean }> {
    const wasStopped = turns.awaitStop(sessionId)
    let outcome: CloudRefreshOutcome
    do {
      // What is being sent keeps the chat from being loaded: nobody would have asked the server.
      while (turns.submissions.has(sessionId)) await pause()
      outcome = await sync.refresh(sessionId)
    } while (turns.submissions.has(sessionId))
    const isStopped = wasStopped()
    if (outcome !== 'network') return { isStopped }
    throw new CloudChatSendFailedError('Network error. Check your connection and try again.')
  }

  async function resend(sessionId: string, messageId: string): Promise<SendChatResult> {
    const refusal = 'That message cannot be resent.'
    const { chat, message } = findFailed(sessionId, messageId, refusal)
    refuseWhileReplying(chat)
    // Perhaps only the answer was lost: what the server has is not in the list as failed after this.
    const { isStopped } = await refresh(sessionId)
    const { activeCloudTurn } = chat
    if (isStopped && activeCloudTurn) void stops.stop(chat, activeCloudTurn)
    const index = chat.messages.findIndex(({ id }) => id === messageId)
    if (index < 0) return resultOfDelivered(chat)
    if (isStopped) throw new CloudChatCancelledError()
    refuseWhileReplying(chat)
    // Who shows the chat sees the old row being sent until the new one takes its place.
    chats.changeMessage(sessionId, messageId, { clientDelivery: 'sending' })
    chat.messages = without(chat, messageId)
    const again = { sessionId, ...givenIn(message), modelId: chat.modelId }
    try {
      if (!turns.isRunning(sessionId)) return await sendChat(again)
      await freeChat.members.insertFreeChatMessage(again)
      return resultOfDelivered(chat)
    } catch (error) {
      if (!(error instanceof CloudChatSendFailedError)) {
        const { messages } = chat
        show(chat, [...messages.slice(0, index), message, ...messages.slice(index)])
      }
      throw error
    }
  }

  /** The server may take a while to say what it has, and the user may tap again meanwhile. */
  const resends = new Map<string, Promise<SendChatResult>>()

  return {
    async deleteFailedSend(sessionId, messageId) {
      const refusal = 'That message cannot be deleted.'
      const { chat } = findFailed(sessionId, messageId, refusal)
      show(chat, without(chat, messageId))
      await chats.whenSaved()
      return details.of(chat)
    },

    resendFailedSend(sessionId, messageId) {
      const underWay =
        resends.get(messageId) ??
        resend(sessionId, messageId).finally(() => resends.delete(messageId))
      resends.set(messageId, underWay)
      return underWay
    },

    async takeUnsent({ sessionId = '', text, sentAt, afterId, editedId }) {
      await chats.whenLoaded()
      if (editedId) await sync.refresh(sessionId)
      const chat = chats.get(sessionId)
      if (!chat) return false
      const { messages } = chat
      // An edit removes its message as it arrives. One that follows may say the same.
      if (messages.some(({ id }) => id === editedId)) return false
      const isIt = ({ role, content }: ChatMessage) => role === 'user' && content.trim() === text
      if (messages.slice(messages.findIndex(({ id }) => id === afterId) + 1).some(isIt)) return true
      if (!chat.cloudChat || editedId) return false
      const message: ChatMessage = {
        id: crypto.randomUUID(),
        role: 'user',
        content: text,
        createdAt: sentAt,
        clientDelivery: 'failed',
      }
      show(chat, [...messages, message])
      await chats.whenSaved()
      return true
    },
  }
}
