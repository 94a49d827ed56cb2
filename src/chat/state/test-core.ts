import { vi } from 'vitest'
import type { ListedSessions } from '@/client/chat-actions/session-list'
import type { SessionDetail } from '@/client/chats/session-records'
import type { MobileClient } from '@/client/mobile-client'
import type { PendingQuestions } from '@/engine/ask-user-store'
import type { ChatMessage, ChatStreamEvent } from '@/foundation/records/chat-records'
import { normalizeChatSettings } from '@/foundation/records/client-settings'
import { Listeners } from '@/foundation/state/listeners'
import { createStore } from '@/foundation/state/store'
import { createChatScreenCore } from './chat-screen-core'
import type { ChatScreenState } from './chat-screen-state'
import type { LocalChatScreenProps } from './local-chat-screen-props'
import { IDLE_TURNS } from './turn-state'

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
  const stream = new Listeners<ChatStreamEvent>()
  const updates = new Listeners<SessionDetail>()
  const running = new Set<string>()
  const client = {
    chatSettings: createStore(normalizeChatSettings()),
    sessionList: createStore<ListedSessions>({ activeChatSessionIds: [] }),
    pendingQuestions: createStore<PendingQuestions>({ requests: [] }),
    onChatStream: stream.add,
    onSessionUpdated: updates.add,
    isSessionTurnActive: (id: string) => running.has(id),
    getSessionSync(id: string) {
      const chat = chats.find((known) => known.id === id)
      return chat ? { ...chat } : null
    },
    getSession: async (id: string) => chats.find((chat) => chat.id === id),
    ...members,
  } as MobileClient

  const shell = {
    setSelectedId: vi.fn(),
    setInChat: vi.fn(),
  } as Partial<LocalChatScreenProps> as LocalChatScreenProps

  const store = createStore<ChatScreenState>({
    ...IDLE_TURNS,
    selectedId: chats[0]?.id ?? null,
    inChat: true,
    openChat: null,
    load: { status: 'idle' },
    loadingOlderId: null,
    attention: {},
    preferCloud: false,
    suggestsCloud: false,
    quote: null,
    edit: null,
  })
  const core = createChatScreenCore(client, store, () => shell)
  if (chats[0]) core.takeOver({ ...chats[0] })
  return {
    core,
    client,
    shell,
    running,
    tell: (event: ChatStreamEvent) => stream.notify(event),
    update: (chat: SessionDetail) => updates.notify(chat),
  }
}
