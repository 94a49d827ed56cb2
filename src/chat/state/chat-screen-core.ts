import { useLayoutEffect, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import type { SessionDetail } from '@/client/chats/session-records'
import type { MobileClient } from '@/client/mobile-client'
import type { RunningTurn } from '@/client/turns/running-turns'
import { useLatest } from '@/foundation/async/use-latest'
import { Listeners } from '@/foundation/state/listeners'
import { createStore, joinStores, type Store } from '@/foundation/state/store'
import { withEntry, withoutEntry } from '@/foundation/values/entries'
import { type ChatScreenState, holdsHistory, type OwnChatScreenState } from './chat-screen-state'
import type { LocalChatScreenProps } from './local-chat-screen-props'
import { type Attention, readSessionAttention, writeSessionAttention } from './session-attention'

/**
 * What all hooks of the chat screen share. Whatever arrives later (stream events, answers, timers)
 * must ask for the newest state and selection here, never trust those of the render it began in.
 */
export interface ChatScreenCore {
  client: MobileClient
  store: Store<ChatScreenState, OwnChatScreenState>
  /** The shell's properties as they are now. */
  props: () => LocalChatScreenProps
  /** Counts at once, for the store and the shell. */
  select: (sessionId: string | null) => void
  setInChat: (inChat: boolean) => void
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
  const latestProps = useLatest(props)
  const [core] = useState(() => createChatScreenCore(client, () => latestProps.current))
  const { store } = core
  const { selectedId, inChat } = props
  // Each only when the shell's value changes: a render in between still brings the old one.
  useLayoutEffect(() => store.set({ selectedId }), [store, selectedId])
  useLayoutEffect(() => store.set({ inChat }), [store, inChat])
  return core
}

export function createChatScreenCore(
  client: MobileClient,
  shell: () => LocalChatScreenProps,
): ChatScreenCore {
  const own = createStore<OwnChatScreenState>({
    selectedId: shell().selectedId,
    inChat: shell().inChat,
    openChat: null,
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
  const store = joinStores(own, client.runningTurns)

  const isViewingSession = (sessionId: string) => {
    const { selectedId, inChat } = store.get()
    return inChat && selectedId === sessionId
  }

  /** The first message of a new chat is on screen before the client has it. */
  const isBehind = ({ id, messages }: SessionDetail) =>
    id in store.get().askedTurns && messages.length === 0

  return {
    client,
    store,
    props: shell,
    bottomRequests: new Listeners(),
    messageRequests: new Listeners(),
    isViewingSession,

    select(sessionId) {
      store.set({ selectedId: sessionId })
      shell().setSelectedId(sessionId)
    },

    setInChat(inChat) {
      store.set({ inChat })
      shell().setInChat(inChat)
    },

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
