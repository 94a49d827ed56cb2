import { useLayoutEffect, useMemo } from 'react'
import { useClient } from '@/client/ClientProvider'
import type { SessionDetail } from '@/client/chats/session-records'
import type { MobileClient } from '@/client/mobile-client'
import { useLatest } from '@/foundation/async/use-latest'
import { Listeners } from '@/foundation/state/listeners'
import { type Store, useOwnStore } from '@/foundation/state/store'
import { type ChatScreenState, holdsHistory } from './chat-screen-state'
import { copyMessages } from './copied-messages'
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
  /**
   * Shows a chat as the client has it, if it is the one on screen. The client goes on writing into
   * the rows it hands out, so each is copied, and text still queued for the chat is dropped: the
   * copy holds it already.
   */
  takeOver: (detail: SessionDetail) => void
  /** Changes the open chat if it still is this one. */
  changeOpenChat: (
    sessionId: string,
    change: (chat: SessionDetail) => Partial<SessionDetail>,
  ) => void
  /** The stream's queue registers here what `takeOver` has to drop. */
  onTakeOver: (dropQueuedText: (sessionId: string) => void) => void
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
  const { selectedId } = props
  const inChat = props.isAndroid ? props.androidInChat : props.iosInChat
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
  let dropQueuedText = (_sessionId: string) => {}
  const startingTurns = new Set<string>()

  const isViewingSession = (sessionId: string) => {
    const { selectedId, inChat } = store.get()
    return inChat && selectedId === sessionId
  }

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
      if (shell().isAndroid) shell().setAndroidInChat(inChat)
      else shell().setIosInChat(inChat)
    },

    takeOver(detail) {
      // The first message of a new chat is on screen before the client has it.
      const isBehind = startingTurns.has(detail.id) && detail.messages.length === 0
      if (!isViewingSession(detail.id) || isBehind) return
      const { openChat } = store.get()
      dropQueuedText(detail.id)
      const shown = openChat?.id === detail.id ? openChat.messages : []
      store.set({
        openChat: { ...detail, messages: copyMessages(detail.messages, shown) },
        // Its messages may come before all that belongs to them has been loaded.
        ...(holdsHistory(detail) && { load: { status: 'idle' } }),
      })
      shell().onTitleChange(detail.title || undefined)
    },

    changeOpenChat(sessionId, change) {
      store.set(({ openChat }) => {
        if (openChat?.id !== sessionId) return {}
        const changes = change(openChat)
        return changes === openChat ? {} : { openChat: { ...openChat, ...changes } }
      })
    },

    onTakeOver(drop) {
      dropQueuedText = drop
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
