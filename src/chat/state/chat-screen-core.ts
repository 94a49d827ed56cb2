import { useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import type { SessionDetail } from '@/client/chats/session-records'
import type { MobileClient } from '@/client/mobile-client'
import type { RunningTurn } from '@/client/turns/running-turns'
import { useLatest } from '@/foundation/async/use-latest'
import { Listeners } from '@/foundation/state/listeners'
import { createStore, joinStores, type Store } from '@/foundation/state/store'
import { withEntry, withoutEntry } from '@/foundation/values/entries'
import {
  type ChatScreenState,
  holdsHistory,
  type OwnChatScreenState,
  openChatId,
} from './chat-screen-state'
import type { ChatNavigation, LocalChatScreenProps } from './local-chat-screen-props'
import { type Attention, readSessionAttention, writeSessionAttention } from './session-attention'

/**
 * What all hooks of the chat screen share. Whatever arrives later (stream events, answers, timers)
 * must ask for the newest state and selection here, never trust those of the render it began in.
 */
export interface ChatScreenCore {
  client: MobileClient
  store: Store<ChatScreenState, OwnChatScreenState>
  go: ChatNavigation['go']
  openVaultFile: (path: string) => void
  isViewingSession: (sessionId: string) => boolean
  /** Shows a chat as the client has it, if it is the one on screen. */
  takeOver: (detail: SessionDetail) => void
  /** Shows what the client's record of the open chat holds by now. */
  showOpenChat: () => void
  /** The user has asked for a turn; null once the client knows of it, or it is not to be. */
  markAsked: (sessionId: string, turn: RunningTurn | null) => void
  setSessionAttention: (sessionId: string, attention: Attention | null) => void
  /** Heard by the message list, which then follows what is written. */
  bottomRequests: Listeners
  /** Heard by the message list, which then shows the message with that id. */
  messageRequests: Listeners<string>
}

export function useChatScreenCore(props: LocalChatScreenProps): ChatScreenCore {
  const client = useClient()
  const latest = useLatest(props)
  const openVaultFile = (path: string) => latest.current.onOpenVaultFile(path)
  return useState(() => createChatScreenCore(client, props.navigation, openVaultFile))[0]
}

export function createChatScreenCore(
  client: MobileClient,
  navigation: ChatNavigation,
  openVaultFile: (path: string) => void,
): ChatScreenCore {
  const own = createStore<OwnChatScreenState>({
    openChat: null,
    newChat: null,
    load: { status: 'idle' },
    loadingOlderId: null,
    askedTurns: {},
    chatErrorBySession: {},
    attention: readSessionAttention(),
    preferCloud: client.getPreferCloudChat(),
    suggestsCloud: false,
    quote: null,
    edit: null,
  })
  const store = joinStores(joinStores(own, client.runningTurns), navigation.store)

  const isViewingSession = (sessionId: string) => openChatId(store.get()) === sessionId

  /** The first message of a new chat is on screen before the client has it. */
  const isBehind = ({ id, messages }: SessionDetail) =>
    id in store.get().askedTurns && messages.length === 0

  return {
    client,
    store,
    go: navigation.go,
    openVaultFile,
    bottomRequests: new Listeners(),
    messageRequests: new Listeners(),
    isViewingSession,

    takeOver(detail) {
      if (!isViewingSession(detail.id) || isBehind(detail)) return
      // Its messages may come before all that belongs to them has been loaded.
      store.set({ openChat: detail, ...(holdsHistory(detail) && { load: { status: 'idle' } }) })
    },

    showOpenChat() {
      const { openChat } = store.get()
      const chat = openChat && client.getSessionSync(openChat.id)
      if (chat && !isBehind(chat)) store.set({ openChat: chat })
    },

    markAsked: (sessionId, turn) =>
      store.set(({ askedTurns }) => ({
        askedTurns: turn
          ? withEntry(askedTurns, sessionId, turn)
          : withoutEntry(askedTurns, sessionId),
      })),

    setSessionAttention(sessionId, value) {
      const { attention } = store.get()
      const next = value
        ? withEntry(attention, sessionId, value)
        : withoutEntry(attention, sessionId)
      if (next === attention) return
      store.set({ attention: next })
      writeSessionAttention(next)
    },
  }
}
