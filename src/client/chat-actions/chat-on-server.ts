import { collectSessionIds } from '@/api/chat/cloud-session-identity'
import { createCloudSession, getCloudSession, listCloudSessions } from '@/api/chat/cloud-sessions'
import type { CloudAuth } from '@/api/http/client-headers'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import { isConnectionFailure } from '../cloud-chat/remote-chat'

interface ChatOnServer {
  id: string
  llmSessionId?: string
}

/** A chat was asked for, and no answer came. */
interface LostAnswer {
  epoch: number
  /** The chats that were there before. */
  knownIds: Set<string>
}

/**
 * Makes chats on the server. When its answer is lost, the chat may be there all the same: the next
 * one asked for takes its place, else it would stand in the list for ever, empty.
 */
export function chatsOnServer(account: Account, chats: ChatBook) {
  let lost: LostAnswer | null = null

  async function findLost(
    auth: CloudAuth,
    title: string,
    { knownIds }: LostAnswer,
  ): Promise<ChatOnServer | undefined> {
    const { sessions } = await listCloudSessions(auth)
    const made = sessions.find(
      (chat) => chat.title === title && !chat.lastMessageId && !knownIds.has(chat.id),
    )
    const detail = made && (await getCloudSession(auth, made.id, { limit: 1 }))
    return detail?.messages.length === 0 ? made : undefined
  }

  return {
    async create(auth: CloudAuth, title: string): Promise<ChatOnServer> {
      const { epoch } = account
      if (lost?.epoch !== epoch) lost = null
      const attempt = lost ?? { epoch, knownIds: collectSessionIds(chats.all()) }
      const made = lost && (await findLost(auth, title, lost).catch(() => undefined))
      try {
        const chat = made ?? (await createCloudSession(auth, title))
        lost = null
        return chat
      } catch (error) {
        if (isConnectionFailure(error)) lost = attempt
        throw error
      }
    },
  }
}
