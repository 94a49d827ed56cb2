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
    // The newest come first, and one of them may be another that is being made right now.
    const made = sessions.findLast(
      (chat) => chat.title === title && !chat.lastMessageId && !knownIds.has(chat.id),
    )
    const detail = made && (await getCloudSession(auth, made.id, { limit: 1 }))
    return detail?.messages.length === 0 ? made : undefined
  }

  return {
    async create(auth: CloudAuth, title: string): Promise<ChatOnServer> {
      const { epoch } = account
      const before = lost?.epoch === epoch ? lost : null
      // Who asks for a chat meanwhile must not get the same one.
      lost = null
      const attempt = before ?? { epoch, knownIds: collectSessionIds(chats.all()) }
      const made = before && (await findLost(auth, title, before).catch(() => undefined))
      try {
        return made ?? (await createCloudSession(auth, title))
      } catch (error) {
        if (isConnectionFailure(error)) lost = attempt
        throw error
      }
    },
  }
}
