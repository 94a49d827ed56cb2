import { CloudChatApiError } from '@/api/chat/cloud-chat-records'
import { getCloudSession } from '@/api/chat/cloud-sessions'
import { isTransientStatus } from '@/engine/network-errors'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import { knownLastWords, lastWordsAt } from '../sessions/last-words'

/** The very last messages may be without words. */
const ASKED_MESSAGES = 3

export interface LastWordsMembers {
  /** For the chats that a list shows: asks the server for what is not known here. Never rejects. */
  loadLastWords(sessionIds: Iterable<string>): Promise<void>
}

export function lastWordsMembers(
  client: Pick<
    MobileClient,
    | 'accountEpoch'
    | '_getCloudAuth'
    | '_notifySessionsListChanged'
    | '_persistSessions'
    | '_resolveCloudServerSessionId'
    | '_sessions'
  >,
): LastWordsMembers {
  /** Chats with the time of the message that was asked for: each is asked for once. */
  const asked = new Set<string>()

  const isUnknown = (session: ChatSession) =>
    session.cloudChat && session.messages.length === 0 && knownLastWords(session) === undefined

  async function load({ id, serverLastMessageAt: at = '' }: ChatSession): Promise<boolean> {
    const session = client._sessions.get(id)
    const auth = client._getCloudAuth()
    const serverId = session && client._resolveCloudServerSessionId(session)
    const request = `${id} ${at}`
    if (!auth || !serverId || asked.has(request)) return false
    asked.add(request)
    const { accountEpoch } = client
    try {
      const { messages } = await getCloudSession(auth, serverId, { limit: ASKED_MESSAGES })
      const current = client._sessions.get(id)
      if (!current || accountEpoch !== client.accountEpoch) return false
      const texts = messages.map(({ content = '' }) => ({ content }))
      current.lastWords = lastWordsAt(at, texts)
      return true
    } catch (error) {
      if (error instanceof CloudChatApiError && isTransientStatus(error.status)) {
        asked.delete(request)
      }
      return false
    }
  }

  return {
    async loadLastWords(sessionIds) {
      const listed = [...sessionIds].flatMap((id) => client._sessions.get(id) ?? [])
      const loaded = await Promise.all(listed.filter(isUnknown).map(load))
      if (!loaded.includes(true)) return
      client._persistSessions()
      client._notifySessionsListChanged()
    },
  }
}
