import { CloudChatApiError } from '@/api/chat/cloud-chat-records'
import { getCloudSession } from '@/api/chat/cloud-sessions'
import { takeTurns } from '@/foundation/async/take-turns'
import { isTransientStatus } from '@/foundation/network/network-errors'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import { knownLastWords, lastWordsAt } from '../chats/last-words'
import type { RunningTurns } from '../turns/running-turns'
import type { ChatSync } from './chat-sync'
import { remoteOf } from './remote-chat'
import type { ServerListing } from './server-listing'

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

export function lastWordsMembers({
  account,
  chats,
  turns,
  listing,
  sync,
}: {
  account: Account
  chats: ChatBook
  turns: RunningTurns
  listing: Pick<ServerListing, 'isAhead'>
  sync: Pick<ChatSync, 'refresh'>
}): LastWordsMembers {
  /** Chats with the time of the message that was asked for: each is asked for once. */
  const asked = new Set<string>()
  const inTurn = takeTurns(REQUESTS_AT_ONCE)

  const isUnknown = (session: ChatSession) =>
    session.cloudChat && session.messages.length === 0 && knownLastWords(session) === undefined

  const isBehind = (session: ChatSession) =>
    session.cloudChat &&
    session.messages.length > 0 &&
    !turns.isRunning(session.id) &&
    listing.isAhead(session)

  const requestFor = ({ id, serverLastMessageAt = '' }: ChatSession) =>
    `${id} ${serverLastMessageAt}`

  async function refreshOnce(session: ChatSession): Promise<void> {
    const request = requestFor(session)
    if (!account.cloudAuth() || asked.has(request)) return
    asked.add(request)
    if ((await sync.refresh(session.id)) === 'network') asked.delete(request)
  }

  async function load(session: ChatSession): Promise<void> {
    const remote = isUnknown(session) && remoteOf(account, session)
    const request = requestFor(session)
    if (!remote || asked.has(request)) return
    asked.add(request)
    const { auth, serverSessionId } = remote
    const { serverLastMessageAt: at = '' } = session
    try {
      const limit = ASKED_MESSAGES
      const { messages, activeTurn } = await getCloudSession(auth, serverSessionId, { limit })
      if (activeTurn) {
        // Half a reply would stay for good: the server dates it from the turn's beginning.
        asked.delete(request)
        return
      }
      const texts = messages.map(({ content = '' }) => ({ content }))
      chats.change(session, { lastWords: lastWordsAt(at, texts) })
    } catch (error) {
      if (error instanceof CloudChatApiError && isTransientStatus(error.status)) {
        asked.delete(request)
      }
    }
  }

  return {
    async loadLastWords(sessionIds, shown) {
      const whileShown = (ask: () => Promise<unknown>) =>
        inTurn(async () => !shown?.aborted && (await ask()))
      const listed = [...sessionIds].flatMap((id) => chats.get(id) ?? [])
      for (const session of listed.filter(isBehind)) void whileShown(() => refreshOnce(session))
      const unknown = listed.filter(isUnknown)
      await Promise.all(unknown.map((session) => whileShown(() => load(session))))
    },
  }
}
