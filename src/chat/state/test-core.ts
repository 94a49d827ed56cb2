import { vi } from 'vitest'
import type { ListedSessions } from '@/client/chat-actions/session-list'
import type { ChatBook } from '@/client/chats/chat-book'
import type { SessionDetail } from '@/client/chats/session-records'
import type { MobileClient } from '@/client/mobile-client'
import { RunningTurns } from '@/client/turns/running-turns'
import type { PendingQuestions } from '@/engine/ask-user-store'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { normalizeChatSettings } from '@/foundation/records/client-settings'
import { Listeners } from '@/foundation/state/listeners'
import { createStore } from '@/foundation/state/store'
import { createChatScreenCore } from './chat-screen-core'
import type { ChatPlace } from './local-chat-screen-props'

export const message = (id: string, change: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  role: id.startsWith('u') ? 'user' : 'assistant',
  content: '',
  createdAt: '2026-01-01T00:00:00.000Z',
  ...change,
})

export const chatOf = (id: string, messages: ChatMessage[], change: Partial<SessionDetail> = {}) =>
  ({ id, title: id, messages, cloudChat: false, ...change }) as SessionDetail

/** A chat screen on a client that plays what a test tells it. */
export function testScreen(chats: SessionDetail[], members: Partial<MobileClient> = {}) {
  const updates = new Listeners<SessionDetail>()
  const book = { onChange: () => {}, get: () => undefined } as unknown as ChatBook
  const turns = new RunningTurns(book)
  const client = {
    chatSettings: createStore(normalizeChatSettings()),
    sessionList: createStore<ListedSessions>({}),
    pendingQuestions: createStore<PendingQuestions>({ requests: [] }),
    runningTurns: turns.store,
    onChatStream: turns.onEvent,
    getPreferCloudChat: () => false,
    getAuthStateSync: () => ({ user: { id: 'demo' } }),
    onSessionUpdated: updates.add,
    isSessionTurnActive: (id: string) => turns.isRunning(id),
    getSessionSync(id: string) {
      const chat = chats.find((known) => known.id === id)
      return chat ? { ...chat } : null
    },
    getSession: async (id: string) => chats.find((chat) => chat.id === id),
    ...members,
  } as MobileClient

  const place = createStore<ChatPlace>({
    selectedId: chats[0]?.id ?? null,
    inChat: true,
    showSessions: false,
    showChatPanel: false,
    chatRequests: [],
  })
  const openVaultFile = vi.fn()

  const core = createChatScreenCore(client, { store: place, go: place.set }, openVaultFile)
  if (chats[0]) core.takeOver({ ...chats[0] })
  return {
    core,
    client,
    openVaultFile,
    turns,
    update: (chat: SessionDetail) => updates.notify(chat),
  }
}
