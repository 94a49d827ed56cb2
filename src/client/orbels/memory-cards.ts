import {
  fetchMemoryCardItemEvents,
  fetchMemoryCardItems,
  fetchMemoryCardSuggestions,
  fetchMemoryEvents,
  type MemoryCardEvent,
  patchMemoryCardItem,
  patchMemorySharing,
  postMemoryCardItem,
  postMemoryEventUndo,
  removeMemoryCardItem,
} from '@/api/memory/memory-cards'
import { filterEventsInWindow, turnWindowAround } from '@/api/memory/memory-turn-window'
import { type Account, accountCalls } from '../account/account'
import type { ChatBook } from '../chats/chat-book'

export type MemoryCardMembers = ReturnType<typeof memoryCardMembers>

export function memoryCardMembers(
  account: Pick<Account, 'requireCloudAuth'>,
  chats: Pick<ChatBook, 'get'>,
) {
  const forAccount = accountCalls(account)
  return {
    listMemoryCardItems: forAccount(fetchMemoryCardItems),
    addAboutMeItem: forAccount(postMemoryCardItem),
    updateMemoryCardItem: forAccount(patchMemoryCardItem),
    deleteMemoryCardItem: forAccount(removeMemoryCardItem),
    listMemoryCardItemEvents: forAccount(fetchMemoryCardItemEvents),
    undoMemoryCardEvent: forAccount(postMemoryEventUndo),
    listMemoryCardSuggestions: forAccount(fetchMemoryCardSuggestions),
    setMemoryCardSharing: forAccount(patchMemorySharing),

    /** What changed in the memory during the turn of a message. */
    async listMemoryCardTurnEvents(
      sessionId: string,
      messageId: string,
    ): Promise<MemoryCardEvent[]> {
      const auth = account.requireCloudAuth()
      const { serverSessionId, messages = [] } = chats.get(sessionId) ?? {}
      const turn = turnWindowAround(messages, messageId)
      if (!serverSessionId || !turn) return []
      const events = await fetchMemoryEvents(auth, { sessionId: serverSessionId })
      return filterEventsInWindow(events, turn)
    },
  }
}
