import { useLayoutEffect, useMemo } from 'react'
import { useClient } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import type { SessionDetail } from '@/client/sessions/session-records'
import { useLatest } from '@/foundation/async/use-latest'
import type { ChatMessage, MessageImage } from '@/foundation/records/chat-records'
import { type ChatSettings, normalizeChatSettings } from '@/foundation/records/client-settings'
import { Listeners } from '@/foundation/state/listeners'
import { type Store, useOwnStore } from '@/foundation/state/store'
import type { LocalChatScreenProps } from './local-chat-screen-props'
import {
  type Attention,
  readSessionAttention,
  type SessionAttention,
  writeSessionAttention,
} from './session-attention'
import { type ChatTurnUiState, IDLE_TURNS, withEntry, withoutEntry } from './turn-state'

/** Stands for the chat that a first message is about to make. */
export const NEW_CHAT_ID = ''

export type OpenChatLoad = { status: 'idle' } | { status: 'loading' | 'network'; sessionId: string }

/** The message that the next one answers. */
export interface QuoteTarget {
  sessionId: string
  messageId: string
}

/** A message of the user that is being written anew. */
export interface MessageEdit {
  messageId: string
  text: string
  images: MessageImage[]
  modelId: string
}

export interface ChatScreenState extends ChatTurnUiState {
  /** As the shell has it, and ahead of the shell for the moment that a change takes to arrive. */
  selectedId: string | null
  inChat: boolean
  /** The screen's own copy of a chat; see `takeOver`. Show it through `shownChat`. */
  openChat: SessionDetail | null
  load: OpenChatLoad
  /** The chat whose earlier messages are on their way. */
  loadingOlderId: string | null
  attention: SessionAttention
  chatSettings: ChatSettings
  /** Whether the next new chat runs on the server. */
  preferCloud: boolean
  /** The new chat offers to make that the habit. */
  suggestsCloud: boolean
  quote: QuoteTarget | null
  edit: MessageEdit | null
}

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

/** The selected chat; null while it loads, and for a new one until its first message. */
export const shownChat = ({ openChat, selectedId }: ChatScreenState): SessionDetail | null =>
  openChat?.id === (selectedId ?? NEW_CHAT_ID) ? openChat : null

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
    chatSettings: normalizeChatSettings(),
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

/** False for a chat of which this device has only what could not be sent. */
export const holdsHistory = ({ messages: [first] }: SessionDetail): boolean =>
  first !== undefined && first.clientDelivery === undefined

/** A message that did not change keeps its copy, so that its row is not drawn again. */
function copyMessages(messages: ChatMessage[], shown: ChatMessage[]): ChatMessage[] {
  const known = new Map(shown.map((message) => [message.id, message]))
  return messages.map((message) => {
    const copy = known.get(message.id)
    return copy && hasSameFields(copy, message) ? copy : { ...message }
  })
}

function hasSameFields(a: ChatMessage, b: ChatMessage): boolean {
  const fields = Object.keys(a) as (keyof ChatMessage)[]
  return fields.length === Object.keys(b).length && fields.every((field) => a[field] === b[field])
}
