import { useLayoutEffect, useMemo } from 'react'
import { useClient } from '@/client/ClientProvider'
import type { SessionDetail } from '@/client/chats/session-records'
import type { MobileClient } from '@/client/mobile-client'
import { useLatest } from '@/foundation/async/use-latest'
import { Listeners } from '@/foundation/state/listeners'
import { type Store, useOwnStore } from '@/foundation/state/store'
import { type ChatScreenState, holdsHistory } from './chat-screen-state'
import type { LocalChatScreenProps } from './local-chat-screen-props'
import { type Attention, readSessionAttention, writeSessionAttention } from './session-attention'
import { IDLE_TURNS, withEntry, withoutEntry } from './turn-state'

/**
 * What all hooks of the chat screen share. Whatever arrives later (stream events, answers, timers)
 * must ask for the newest state and selection here, never trust those of the render it began in.
 */
export interface ChatScreenCore {
  client: MobileClient
  store: Store<ChatScreenState>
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
  setSessionAttention: (sessionId: string, attention: Attention | null) => void
  /** Heard by the message list, which then follows what is written. */
  bottomRequests: Listeners
  /** Heard by the message list, which then shows the message with that id. */
  messageRequests: Listeners<string>
  /** Chats whose turn the user has just asked for, so that the client may not know of it yet. */
  startingTurns: Set<string>
}

export function useChatScreenCore(props: LocalChatScreenProps): ChatScreenCore {
  const client = useClient()
  const latestProps = useLatest(props)
  const { selectedId, inChat } = props
  const store = useOwnStore<ChatScreenState>(() => ({
    ...IDLE_TURNS,
    selectedId,
    inChat,
    openChat: null,
    load: { status: 'idle' },
    loadingOlderId: null,
    attention: readSessionAttention(),
    preferCloud: client.getPreferCloudChat(),
    suggestsCloud: false,
    quote: null,
    edit: null,
  }))
  // Each only when the shell's value changes: a render in between still brings the old one.
  useLayoutEffect(() => store.set({ selectedId }), [store, selectedId])
  useLayoutEffect(() => store.set({ inChat }), [store, inChat])

  return useMemo(
    () => createChatScreenCore(client, store, () => latestProps.current),
    [client, latestProps, store],
  )
}

export function createChatScreenCore(
  client: MobileClient,
  store: Store<ChatScreenState>,
  shell: () => LocalChatScreenProps,
): ChatScreenCore {
  const startingTurns = new Set<string>()

  const isViewingSession = (sessionId: string) => {
    const { selectedId, inChat } = store.get()
    return inChat && selectedId === sessionId
  }

  /** The first message of a new chat is on screen before the client has it. */
  const isBehind = ({ id, messages }: SessionDetail) =>
    startingTurns.has(id) && messages.length === 0

  return {
    client,
    store,
    props: shell,
    bottomRequests: new Listeners(),
    messageRequests: new Listeners(),
    startingTurns,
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
