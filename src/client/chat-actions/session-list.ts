import { APP_VERSION } from '@/foundation/build-config'
import type { Unsubscribe } from '@/foundation/state/listeners'
import { createStore, type StoreView } from '@/foundation/state/store'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import { type SessionDetails, summaryOf } from '../chats/session-details'
import type { AgentBootstrap, SessionDetail, SessionSummary } from '../chats/session-records'
import type { RunningTurns } from '../turns/running-turns'

export interface ListedSessions {
  /** Absent until the chats are loaded. */
  sessions?: SessionSummary[]
}

export interface SessionListMembers {
  /** The chats as lists show them, as they are now: whoever shows them follows the store. */
  sessionList: StoreView<ListedSessions>
  getAgentBootstrap(): Promise<AgentBootstrap>
  onSessionsListChanged(listener: () => void): Unsubscribe
  onSessionUpdated(listener: (session: SessionDetail) => void): Unsubscribe
  isCloudChatSession(sessionId: string): boolean
}

/** What the events of a turn change in a list of chats. */
const LISTED_EVENTS = ['session-preparing', 'done', 'error', 'stopped', 'send-failed']

interface SessionListParts {
  account: Account
  chats: ChatBook
  details: SessionDetails
  turns: RunningTurns
}

/** Follows the chat book by itself; a burst of changes, as from a listing of the server, is told once. */
export function sessionListMembers({
  account,
  chats,
  details,
  turns,
}: SessionListParts): SessionListMembers {
  const store = createStore<ListedSessions>({})
  /** With the messages that they were made of. */
  const summaries = new Map<string, { summary: SessionSummary; messages: unknown }>()
  let isTelling = false

  const listNow = (): SessionSummary[] =>
    chats.all().map((chat) => {
      const known = summaries.get(chat.id)
      if (known?.messages === chat.messages) return known.summary
      const summary = summaryOf(chat)
      summaries.set(chat.id, { summary, messages: chat.messages })
      return summary
    })

  function tellSoon(): void {
    if (isTelling) return
    isTelling = true
    queueMicrotask(() => {
      isTelling = false
      if (chats.isLoaded) store.set({ sessions: listNow() })
    })
  }

  function forgetSummary(chatId: string): void {
    summaries.delete(chatId)
    tellSoon()
  }

  chats.onChange(({ chat }) => forgetSummary(chat.id))
  turns.onEvent(({ type, sessionId }) => {
    if (LISTED_EVENTS.includes(type)) forgetSummary(sessionId)
  })
  chats.onLoaded(() => {
    summaries.clear()
    tellSoon()
  })

  return {
    sessionList: store,

    async getAgentBootstrap() {
      await chats.whenLoaded()
      return {
        appName: 'Orbel Mobile',
        appVersion: APP_VERSION,
        workspaceRoot: '/mobile/workspace',
        models: [],
        skills: [],
        workspaces: [],
        orbels: [],
        vaultPath: '',
        defaultMainModelId: account.models[0]?.name ?? '',
        maxConcurrentChatTurns: 1,
        sessions: listNow(),
        activeChatSessionIds: turns.runningChats(),
      }
    },

    onSessionsListChanged: (listener) =>
      store.subscribe(() => {
        try {
          listener()
        } catch (error) {
          console.error('[Sessions] A listener of the list of chats failed:', error)
        }
      }),

    onSessionUpdated: (listener) =>
      chats.onChange(({ chat, kind }) => {
        if (kind === 'changed') listener(details.of(chat))
      }),

    isCloudChatSession: (sessionId) => chats.get(sessionId)?.cloudChat === true,
  }
}
