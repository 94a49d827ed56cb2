import { CloudChatApiError } from '@/api/chat/cloud-chat-records'
import { serverIdOf } from '@/api/chat/cloud-session-identity'
import type { CloudAuth } from '@/api/http/client-headers'
import { errorText } from '@/foundation/async/error-text'
import { isNetworkErrorText, isTransientStatus } from '@/foundation/network/network-errors'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'

export const CLOUD_CHAT_SIGN_IN_REQUIRED = '云端聊天需要登录 Orbel 账号。'

/** What a request about a chat needs. */
export interface RemoteChat {
  auth: CloudAuth
  serverSessionId: string
}

/** Null where the chat is only here, or the account may not call it. */
export function remoteOf(account: Account, chat: ChatSession | undefined): RemoteChat | null {
  const auth = account.cloudAuth()
  const serverSessionId = chat && serverIdOf(chat)
  return auth && serverSessionId ? { auth, serverSessionId } : null
}

/** Throws what the user is to read where the account or the chat is not ready for the server. */
export function requireServerChat(account: Account, { serverSessionId }: ChatSession): RemoteChat {
  const auth = account.requireCloudAuth(CLOUD_CHAT_SIGN_IN_REQUIRED)
  if (!serverSessionId) throw new Error('Cloud session is not linked to the server.')
  return { auth, serverSessionId }
}

/** Throws unless the chat runs on the server and the account may call it. */
export function requireRemote(account: Account, chats: ChatBook, chatId: string): RemoteChat {
  const chat = chats.get(chatId)
  const serverSessionId = chat?.cloudChat && serverIdOf(chat)
  if (!serverSessionId) throw new Error('Background jobs are only available in cloud chats.')
  return { auth: account.requireCloudAuth(), serverSessionId }
}

/** What the server answered to a request about a chat; 0 when no answer came. */
export const statusOf = (error: unknown) => (error instanceof CloudChatApiError ? error.status : 0)

export const isConnectionFailure = (error: unknown) =>
  isTransientStatus(statusOf(error)) || isNetworkErrorText(errorText(error))
