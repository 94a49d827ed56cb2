import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import { keepAndShow } from '../sessions/keep-and-show'
import type { SessionDetail } from '../sessions/session-records'
import type { SendChatResult } from '../turns/send-records'
import { CloudChatSendFailedError } from './send-errors'

/** What the user can do with a message that never reached the server. */
export interface FailedSendMembers {
  deleteFailedSend(sessionId: string, messageId: string): Promise<SessionDetail>
  /**
   * A new message takes the failed one's place; it stays when there is none. When the server proves
   * to have the message, it is not sent again.
   */
  resendFailedSend(sessionId: string, messageId: string): Promise<SendChatResult>
}

export function failedSendMembers(
  client: Pick<
    MobileClient,
    | 'pollCloudSession'
    | 'sendChat'
    | '_activeTurnSessionIds'
    | '_notifySessionUpdated'
    | '_persistSessions'
    | '_sessions'
    | '_toSessionDetail'
  >,
): FailedSendMembers {
  function findFailed(sessionId: string, messageId: string, refusal: string) {
    const session = client._sessions.get(sessionId)
    if (!session) throw new Error('Session not found.')
    const message = session.messages.find(({ id }) => id === messageId)
    if (message?.role !== 'user' || message.clientDelivery !== 'failed') throw new Error(refusal)
    return { session, message }
  }

  function show(session: ChatSession): SessionDetail {
    session.updatedAt = new Date().toISOString()
    return keepAndShow(client, session)
  }

  function putBack(session: ChatSession, message: ChatMessage, index: number): void {
    if (client._sessions.get(session.id) !== session) return
    const { messages } = session
    message.clientDelivery = 'failed'
    session.messages = [...messages.slice(0, index), message, ...messages.slice(index)]
    show(session)
  }

  /** Its reply may be running or long over. */
  function resultOfDelivered(session: ChatSession): SendChatResult {
    const { streamId = '', assistantMessageId = '' } = session.activeCloudTurn ?? {}
    return { streamId, assistantMessageId, session: client._toSessionDetail(session) }
  }

  return {
    async deleteFailedSend(sessionId, messageId) {
      const refusal = 'That message cannot be deleted.'
      const { session, message } = findFailed(sessionId, messageId, refusal)
      session.messages = session.messages.filter((other) => other !== message)
      return show(session)
    },

    async resendFailedSend(sessionId, messageId) {
      const refusal = 'That message cannot be resent.'
      const { session, message } = findFailed(sessionId, messageId, refusal)
      // Perhaps only the answer was lost. A poll takes the message off the list of failed ones then.
      await client.pollCloudSession(sessionId)
      if (!session.messages.includes(message)) return resultOfDelivered(session)
      if (client._activeTurnSessionIds.has(sessionId)) {
        throw new Error('A response is already in progress for this chat.')
      }
      message.clientDelivery = 'sending'
      show(session)
      const index = session.messages.indexOf(message)
      session.messages = session.messages.filter((other) => other !== message)
      const { content, images, quoteMessageId } = message
      try {
        return await client.sendChat({
          sessionId,
          content,
          images: images && [...images],
          quoteMessageId,
          modelId: session.modelId,
        })
      } catch (error) {
        if (!(error instanceof CloudChatSendFailedError)) putBack(session, message, index)
        throw error
      }
    },
  }
}
