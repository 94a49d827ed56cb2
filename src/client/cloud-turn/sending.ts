import { getDeviceInfo, toClientContext } from '@/api/account/device-identity'
import type { CloudTurnSubmitResult } from '@/api/chat/cloud-chat-records'
import { type CloudTurnOptions, submitCloudTurn } from '@/api/chat/cloud-turns'
import type { CloudAuth } from '@/api/http/client-headers'
import { untilAborted } from '@/foundation/async/until-aborted'
import { APP_VERSION } from '@/foundation/build-config'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import type { SendChatRequest } from '../turns/send-chat'
import { stopTurn } from './turn-stops'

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
  turnId?: string
  /** The user has deleted the chat or signed out. */
  hasLeft(): boolean
}

export function makeRows(
  request: SendChatRequest,
  quoteMessageId?: string,
): [ChatMessage, ChatMessage] {
  const createdAt = new Date().toISOString()
  return [
    {
      id: crypto.randomUUID(),
      role: 'user',
      content: request.content,
      createdAt,
      ...(request.images?.length && { images: request.images }),
      ...(quoteMessageId && { quoteMessageId }),
      clientDelivery: 'sending',
    },
    { id: crypto.randomUUID(), role: 'assistant', content: '', createdAt },
  ]
}

interface OutgoingMessage extends Omit<CloudTurnOptions, 'signal' | 'clientContext'> {
  auth: CloudAuth
  serverSessionId: string
  text: string
}

const LATE_ANSWER_MS = 5000

/**
 * Ends as soon as the signal fires. The request itself may run on for a while: the server may have
 * the message by then, and the turn that it begins must be stopped.
 */
export async function submitMessage(
  { auth, serverSessionId, text, ...options }: OutgoingMessage,
  signal: AbortSignal,
): Promise<CloudTurnSubmitResult> {
  const request = new AbortController()
  const submission = submitCloudTurn(auth, serverSessionId, text, {
    ...options,
    clientContext: toClientContext(getDeviceInfo(APP_VERSION)),
    signal: request.signal,
  })
  try {
    return await untilAborted(submission, signal)
  } catch (error) {
    if (signal.aborted) {
      submission.then(({ turnId }) => stopTurn(auth, turnId)).catch(() => undefined)
      setTimeout(() => request.abort(), LATE_ANSWER_MS)
    }
    throw error
  }
}

/** The user stopped the message before it was on its way, or left the chat or the account. */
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
