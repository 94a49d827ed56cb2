import type { SessionDetail } from '@/client/chats/session-records'
import type { SentWords } from '@/client/cloud-turn/failed-sends'
import type { RunningTurn, TurnsByChat } from '@/client/turns/running-turns'
import type { ChatMessage, MessageImage } from '@/foundation/records/chat-records'
import type { ChatPlace } from './local-chat-screen-props'
import type { SessionAttention } from './session-attention'

/** Stands for the chat that a first message is about to make. */
export const NEW_CHAT_ID = ''

export type OpenChatLoadState =
  { status: 'idle' } | { status: 'loading' | 'network'; sessionId: string }

/** The message that the next one answers. */
export interface QuoteTarget {
  sessionId: string
  messageId: string
}

/** A message of the user that is being written anew. */
export interface MessageEdit {
  sessionId: string
  messageId: string
  text: string
  images: MessageImage[]
  /** The model that is to answer, or "auto". */
  modelId: string
  /** Once "Send" was tapped. Nobody may know for sure whether the server has it. */
  sent?: {
    words: SentWords
    /** The chat's messages by then. */
    knownIds: ReadonlySet<string>
  }
  /** It is on its way, and can't be changed: only its question is still to come. */
  isLocked?: boolean
}

interface ChatErrorNotice {
  messageId: string
  /** As shown. */
  error: string
}

/** What the screen itself keeps. */
export interface OwnChatScreenState {
  /** As the client last told it. Show it through `shownChat`. */
  openChat: SessionDetail | null
  /** Shown as the new chat while the client makes the one that its first message needs. */
  newChat: SessionDetail | null
  load: OpenChatLoadState
  /** The chat whose earlier messages are on their way. */
  loadingOlderId: string | null
  /** What the user has just asked for, in chats whose turn the client may not know of yet. */
  askedTurns: Readonly<Record<string, RunningTurn>>
  chatErrorBySession: Readonly<Record<string, ChatErrorNotice>>
  attention: SessionAttention
  /** Whether the next new chat runs on the server. */
  preferCloud: boolean
  /** The new chat offers to make that the habit. */
  suggestsCloud: boolean
  quote: QuoteTarget | null
  edit: MessageEdit | null
}

export type ChatScreenState = OwnChatScreenState & TurnsByChat & ChatPlace

/** A chat replies from the user's tap on until it ends, or is stopped; none when it is idle. */
export function turnOf(
  { runningTurns, askedTurns }: ChatScreenState,
  sessionId: string,
): RunningTurn | undefined {
  const turn = runningTurns[sessionId]
  return turn && !turn.isStopped ? turn : askedTurns[sessionId]
}

/** The turn of the selected chat. */
export const openTurn = (state: ChatScreenState): RunningTurn | undefined =>
  turnOf(state, state.selectedId ?? NEW_CHAT_ID)

/** The user has agreed to what an edit removes, and the client doesn't know of it yet. */
export const isEditLeaving = (
  { runningTurns, askedTurns }: ChatScreenState,
  sessionId: string,
): boolean => askedTurns[sessionId]?.phase === 'preparing' && !(sessionId in runningTurns)

/** The chat on screen; null at the chat home, and for a new one. */
export const openChatId = ({ inChat, selectedId }: ChatPlace): string | null =>
  inChat ? selectedId : null

/** The selected chat; null while it loads, and for a new one until its first message. */
export const shownChat = ({ openChat, selectedId }: ChatScreenState): SessionDetail | null =>
  openChat?.id === (selectedId ?? NEW_CHAT_ID) ? openChat : null

/** What a mini program or a messenger leads can only be read here. */
export const isReadOnly = (chat: SessionDetail | null | undefined): boolean =>
  chat?.miniprogTask === true || Boolean(chat?.channelLane)

/** What the next message answers; nothing once it is no longer in the chat. */
export function quotedMessage(state: ChatScreenState): ChatMessage | undefined {
  const { quote } = state
  const chat = shownChat(state)
  if (!quote || chat?.id !== quote.sessionId) return undefined
  return chat.messages.find(({ id }) => id === quote.messageId)
}

/** False once the message is gone, as after an edit on another device: the user then writes on. */
export const isEditingMessage = (state: ChatScreenState): boolean =>
  state.edit !== null &&
  Boolean(shownChat(state)?.messages.some(({ id }) => id === state.edit?.messageId))

/** False for a chat of which this device has only what could not be sent. */
export const holdsHistory = ({ messages: [first] }: SessionDetail): boolean =>
  first !== undefined && first.clientDelivery === undefined
