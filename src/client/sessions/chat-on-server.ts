import { createCloudSession, getCloudSession, listCloudSessions } from '@/api/chat/cloud-sessions'
import type { CloudAuth } from '@/api/http/client-headers'
import { isConnectionFailure } from '../cloud-chat/request-failures'
import type { MobileClient } from '../mobile-client'

interface ChatOnServer {
  id: string
  llmSessionId?: string
}

/** A chat was asked for, and no answer came. */
interface LostAnswer {
  accountEpoch: number
  /** The chats that were there before. */
  knownIds: Set<string>
}

/**
 * Makes chats on the server. When its answer is lost, the chat may be there all the same: the next
 * one asked for takes its place, else it would stand in the list for ever, empty.
 */
export function chatsOnServer(
  client: Pick<MobileClient, 'accountEpoch' | '_knownServerSessionIds'>,
) {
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
      const { accountEpoch } = client
      if (lost?.accountEpoch !== accountEpoch) lost = null
      const attempt = lost ?? { accountEpoch, knownIds: client._knownServerSessionIds() }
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
