/*
 * Guards requests for cloud chats: they throw unless the user is signed in and, for requests about
 * one chat, the chat has a server id.
 */
import type { CloudAuth } from '@/api/http/client-headers'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'

export const CLOUD_CHAT_SIGN_IN_REQUIRED = '云端聊天需要登录 Orbel 账号。'

type Account = Pick<MobileClient, '_getCloudAuth'>

export function requireCloudChatAuth(client: Account): CloudAuth {
  const auth = client._getCloudAuth()
  if (!auth) throw new Error(CLOUD_CHAT_SIGN_IN_REQUIRED)
  return auth
}

/** What a request about the chat needs. */
export function requireServerChat(client: Account, { serverSessionId }: ChatSession) {
  // Sign-in is checked first, so a signed-out user sees that message even for an unlinked chat.
  const auth = requireCloudChatAuth(client)
  if (!serverSessionId) throw new Error('Cloud session is not linked to the server.')
  return { auth, serverSessionId }
}
