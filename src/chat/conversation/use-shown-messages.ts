/*
 * Gathers from the store what the message list needs: the open chat, its messages as displayed,
 * and which reply is still being written. Without an open chat the result is an empty list and no
 * streaming.
 */
import { useMemo, useState } from 'react'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { useStore } from '@/foundation/store'
import { type ChatScreenCore, shownChat } from '../screen/chat-screen-core'
import { rememberDisplay, streamingAssistantId } from '../screen/displayed-messages'

/**
 * A constant, so that the list keeps its identity while no chat is open.
 */
const NO_MESSAGES: ChatMessage[] = []

/** The open chat as it is read, and the reply that is being written. */
export function useShownMessages({ store }: ChatScreenCore) {
  const chat = useStore(store, shownChat)
  const settings = useStore(store, (state) => state.chatSettings)
  const streamingBySession = useStore(store, (state) => state.streamingBySession)

  const isStreaming = chat !== null && chat.id in streamingBySession
  const streamingId =
    chat && isStreaming ? streamingAssistantId(chat, { streamingBySession }) : undefined
  // React calls rememberDisplay for the first render and keeps the function it returns, so each
  // mounted list works with its own display function throughout.
  const [display] = useState(rememberDisplay)
  const messages = useMemo(
    () => (chat ? display(chat, settings, streamingId) : NO_MESSAGES),
    [chat, display, settings, streamingId],
  )
  return { chat, messages, isStreaming, streamingId }
}
