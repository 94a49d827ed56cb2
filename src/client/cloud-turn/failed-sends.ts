import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import type { ChatBook } from '../chats/chat-book'
import type { SessionDetails } from '../chats/session-details'
import type { SessionDetail } from '../chats/session-records'
import type { ChatSync } from '../cloud-chat/chat-sync'
import type { RunningTurns } from '../turns/running-turns'
import type { SendChat, SendChatResult } from '../turns/send-chat'
import { CloudChatSendFailedError } from './sending'

/** What the user can do with a message that never reached the server. */
export interface FailedSendMembers {
  deleteFailedSend(sessionId: string, messageId: string): Promise<SessionDetail>
  /**
   * A new message takes the failed one's place; it stays when there is none. When the server proves
   * to have the message, it is not sent again, nor as long as nobody can tell.
   */
  resendFailedSend(sessionId: string, messageId: string): Promise<SendChatResult>
}

export function failedSendMembers({
  chats,
  details,
  turns,
  sync,
  sendChat,
}: {
  chats: ChatBook
  details: SessionDetails
  turns: RunningTurns
  sync: Pick<ChatSync, 'refresh'>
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

  function refuseWhileReplying(sessionId: string): void {
    if (!turns.isRunning(sessionId)) return
    throw new Error('A response is already in progress for this chat.')
  }

  async function resend(sessionId: string, messageId: string): Promise<SendChatResult> {
    const refusal = 'That message cannot be resent.'
    const { chat, message } = findFailed(sessionId, messageId, refusal)
    refuseWhileReplying(sessionId)
    // Perhaps only the answer was lost: what the server has is not in the list as failed after this.
    if ((await sync.refresh(sessionId)) === 'network') {
      throw new CloudChatSendFailedError('Network error. Check your connection and try again.')
    }
    const index = chat.messages.findIndex(({ id }) => id === messageId)
    if (index < 0) return resultOfDelivered(chat)
    refuseWhileReplying(sessionId)
    // Who shows the chat sees the old row being sent until the new one takes its place.
    chats.changeMessage(sessionId, messageId, { clientDelivery: 'sending' })
    chat.messages = without(chat, messageId)
    const { content, images, quoteMessageId } = message
    try {
      return await sendChat({
        sessionId,
        content,
        images: images && [...images],
        quoteMessageId,
        modelId: chat.modelId,
      })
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
      return details.of(chat)
    },

    resendFailedSend(sessionId, messageId) {
      const underWay =
        resends.get(messageId) ??
        resend(sessionId, messageId).finally(() => resends.delete(messageId))
      resends.set(messageId, underWay)
      return underWay
    },
  }
}
