import { getDeviceInfo, toClientContext } from '@/api/account/device-identity'
import type { CloudTurnSubmitResult } from '@/api/chat/cloud-chat-records'
import { type CloudTurnOptions, submitCloudTurn } from '@/api/chat/cloud-turns'
import type { CloudAuth } from '@/api/http/client-headers'
import { untilAborted } from '@/foundation/async/until-aborted'
import { APP_VERSION } from '@/foundation/build-config'
import type { ChatMessage, ChatSession, GivenMessage } from '@/foundation/records/chat-records'
import { timeInChat } from '../chats/own-messages'
import type { SendChatRequest } from '../turns/send-chat'

/** A message on its way. */
export interface Sending {
  chat: ChatSession
  request: SendChatRequest
  message: OutgoingMessage
  abort: AbortController
  /**
   * The ids of what is shown before the server knows it; the server's once it has taken the message.
   * An edited message that runs the chat anew shows nothing of its own.
   */
  rows: { userId: string; replyId: string } | null
  /** What the screens know the reply by until the server names it. */
  ids: { sessionId: string; messageId: string; streamId: string }
  /** Known once the server has accepted the message. */
  turn?: CloudTurnSubmitResult
  /** The user has deleted the chat or signed out. */
  hasLeft(): boolean
}

export function makeRows(chat: ChatSession, given: GivenMessage): [ChatMessage, ChatMessage] {
  const createdAt = timeInChat(chat)
  return [
    { id: crypto.randomUUID(), role: 'user', ...given, createdAt, clientDelivery: 'sending' },
    { id: crypto.randomUUID(), role: 'assistant', content: '', createdAt },
  ]
}

interface OutgoingMessage extends Omit<CloudTurnOptions, 'signal' | 'clientContext'> {
  auth: CloudAuth
  serverSessionId: string
  content: string
}

/** As long as an answer takes on a slow line. */
const ANSWER_AFTER_STOP_MS = 5000

/**
 * A stop does not end the request at once: only its answer tells whether the server has the message,
 * which then stays in the chat.
 */
export async function submitMessage(
  { auth, serverSessionId, content, ...message }: OutgoingMessage,
  stop: AbortSignal,
): Promise<CloudTurnSubmitResult> {
  const request = new AbortController()
  const giveUpSoon = () => setTimeout(() => request.abort(), ANSWER_AFTER_STOP_MS)
  stop.addEventListener('abort', giveUpSoon, { once: true })
  const { signal } = request
  const clientContext = toClientContext(getDeviceInfo(APP_VERSION))
  const options = { ...message, clientContext, signal }
  try {
    return await untilAborted(submitCloudTurn(auth, serverSessionId, content, options), signal)
  } finally {
    stop.removeEventListener('abort', giveUpSoon)
  }
}

/** The user stopped the message before the server had it, or left the chat or the account. */
export class CloudChatCancelledError extends Error {
  override readonly name = 'CloudChatCancelledError'

  constructor() {
    super('Cloud chat send cancelled')
  }
}

/** The message stays in the chat, marked as failed. `cause` is the failure itself. */
export class CloudChatSendFailedError extends Error {
  override readonly name = 'CloudChatSendFailedError'
}
