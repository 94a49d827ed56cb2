import { CloudChatApiError } from '@/api/chat/cloud-chat-records'
import { getCloudSession } from '@/api/chat/cloud-sessions'
import { takeTurns } from '@/foundation/async/take-turns'
import { isTransientStatus } from '@/foundation/network/network-errors'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import { knownLastWords, lastWordsAt } from '../sessions/last-words'

/** The very last messages may be without words. */
const ASKED_MESSAGES = 3

/** Browsers send few requests at a time, and what the user opens must not wait behind a long list. */
const REQUESTS_AT_ONCE = 3

export interface LastWordsMembers {
  /**
   * For the chats that a list shows: asks the server for what is not known here, and brings those up
   * to date that went on elsewhere. Never rejects. What still waits when the list no longer shows
   * them is not asked for, so that a quick scroll does not delay the chats it ends at.
   */
  loadLastWords(sessionIds: Iterable<string>, shown?: AbortSignal): Promise<void>
}

export function lastWordsMembers(
  client: Pick<
    MobileClient,
    | 'accountEpoch'
    | '_activeTurnSessionIds'
    | '_cloudSessionNeedsServerRefresh'
    | '_getCloudAuth'
    | '_notifySessionsListChanged'
    | '_persistSessions'
    | '_refreshCloudSession'
    | '_resolveCloudServerSessionId'
    | '_sessions'
  >,
): LastWordsMembers {
  /** Chats with the time of the message that was asked for: each is asked for once. */
  const asked = new Set<string>()
  const inTurn = takeTurns(REQUESTS_AT_ONCE)

  const isUnknown = (session: ChatSession) =>
    session.cloudChat && session.messages.length === 0 && knownLastWords(session) === undefined

  const isBehind = (session: ChatSession) =>
    session.cloudChat &&
    session.messages.length > 0 &&
    !client._activeTurnSessionIds.has(session.id) &&
    client._cloudSessionNeedsServerRefresh(session.id, session)

  const requestFor = ({ id, serverLastMessageAt = '' }: ChatSession) =>
    `${id} ${serverLastMessageAt}`

  async function refreshOnce(session: ChatSession): Promise<void> {
    const request = requestFor(session)
    if (!client._getCloudAuth() || asked.has(request)) return
    asked.add(request)
    await client._refreshCloudSession(session.id)
  }

  async function load(id: string): Promise<boolean> {
    const session = client._sessions.get(id)
    if (!session || !isUnknown(session)) return false
    const { serverLastMessageAt: at = '' } = session
    const auth = client._getCloudAuth()
    const serverId = client._resolveCloudServerSessionId(session)
    const request = requestFor(session)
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
    async loadLastWords(sessionIds, shown) {
      const whileShown = (ask: () => Promise<unknown>) =>
        inTurn(async () => !shown?.aborted && (await ask()))
      const listed = [...sessionIds].flatMap((id) => client._sessions.get(id) ?? [])
      for (const session of listed.filter(isBehind)) void whileShown(() => refreshOnce(session))
      const unknown = listed.filter(isUnknown)
      const loaded = await Promise.all(unknown.map(({ id }) => whileShown(() => load(id))))
      if (!loaded.includes(true)) return
      client._persistSessions()
      client._notifySessionsListChanged()
    },
  }
}
