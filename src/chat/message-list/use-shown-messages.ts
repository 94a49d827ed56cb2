import { useMemo } from 'react'
import type { SessionDetail } from '@/client/chats/session-records'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { useStore } from '@/foundation/state/store'
import { isPeerOrigin, isSilentPeerTip, parsePeerTip } from '@/talk/message/peer-tip'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { openTurn, shownChat } from '../state/chat-screen-state'
import { displayMessages, streamingAssistantId } from '../state/displayed-messages'

const NO_MESSAGES: ChatMessage[] = []

/** The open chat as it is read, and the reply that is being written. */
export interface ShownMessages {
  chat: SessionDetail | null
  /** Those that have a row. */
  messages: ChatMessage[]
  isStreaming: boolean
  /** Nothing of the reply can have come yet. */
  isPreparing: boolean
  streamingId?: string
}

export function useShownMessages({ client, store }: ChatScreenCore): ShownMessages {
  const chat = useStore(store, shownChat)
  const settings = useStore(client.chatSettings, (chosen) => chosen)
  const turn = useStore(store, openTurn)

  const streamingId = chat ? streamingAssistantId(chat, turn) : undefined
  const messages = useMemo(
    () =>
      chat
        ? displayMessages(chat, settings, streamingId).filter((msg) => isRow(msg, streamingId))
        : NO_MESSAGES,
    [chat, settings, streamingId],
  )
  return {
    chat,
    messages,
    isStreaming: chat !== null && turn !== undefined,
    isPreparing: turn !== undefined && turn.phase !== 'running',
    streamingId,
  }
}

/** Whether there is anything to draw of a message. */
function isRow(msg: ChatMessage & { hide?: boolean }, streamingId?: string): boolean {
  if (isPeerOrigin(msg.origin)) return !isSilentPeerTip(parsePeerTip(msg.content))
  const hasPart = msg.content || msg.toolExecutions?.length || msg.interactions?.length
  const isEmptyReply = msg.role === 'assistant' && !hasPart
  return !msg.hide && (!isEmptyReply || msg.id === streamingId)
}
