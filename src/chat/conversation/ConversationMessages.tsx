/*
 * Draws the open chat as a list of message rows. useShownMessages supplies the messages and the id
 * of the reply being written; drawRow turns a message into a row or leaves it out, and goes to
 * MessageList together with the loader for older messages. The same chat record decides which
 * display switches the rows get.
 */
import { useMemo } from 'react'
import type { ArtifactMirrorItem, ChatMessage } from '@/foundation/records/chat-records'
import { useStore } from '@/foundation/store'
import { MessageRow } from '../message/MessageRow'
import type { ChatScreen } from '../screen/chat-screen'
import { isFreeChat, shouldShowProcess, shouldShowProcessDetails } from '../screen/display-rules'
import type { MessageActions } from '../screen/message-actions'
import { MessageUserAvatar } from '../UserAvatar'
import { MessageList } from './MessageList'
import { useShownMessages } from './use-shown-messages'

/**
 * One shared array, so that rows get the same reference on every render; a literal in drawRow
 * would be a new prop each time.
 */
const NO_FILES: ArtifactMirrorItem[] = []

interface ConversationMessagesProps {
  sessionId: string | null
  screen: ChatScreen
  actions: MessageActions
}

/** The messages of the open chat, and what stands in their place while there are none. */
export function ConversationMessages({ sessionId, screen, actions }: ConversationMessagesProps) {
  const { core, shell } = screen
  const { chat, messages, isStreaming, streamingId } = useShownMessages(core)
  const settings = useStore(core.store, (state) => state.chatSettings)
  const preparingId = useStore(core.store, (state) => state.preparingBySession[sessionId ?? ''])

  // Kept until the name or picture changes, so that a streaming reply does not make a new avatar
  // element on each render.
  const userAvatar = useMemo(
    () => <MessageUserAvatar username={shell.user?.username} avatar={shell.userAvatar} />,
    [shell.user?.username, shell.userAvatar],
  )
  const models = useMemo(() => core.client.getAvailableModels(), [core])

  const drawRow = (msg: ChatMessage) => {
    // While nothing streams, no row counts as streaming, and drawRow then allows editing in all
    // rows.
    const isStreamingMsg = isStreaming && msg.id === streamingId
    // An assistant message without text and tool calls has nothing to show, and keeps its row only
    // while it is being written. With streamingId 'b', an empty 'a' gives null but an empty 'b' is
    // drawn. A missing tool list and one of length 0 count the same.
    const isPlaceholder = msg.role === 'assistant' && !msg.content && !msg.toolExecutions?.length
    if (isPlaceholder && !isStreamingMsg) return null
    return (
      <MessageRow
        key={msg.id}
        msg={msg}
        isStreamingMsg={isStreamingMsg}
        isPreparing={msg.id === preparingId}
        hideTurnArtifacts={isStreamingMsg}
        showProcess={shouldShowProcess(chat)}
        showThinking={shouldShowProcessDetails(chat)}
        processingOnly={chat?.responseMode === 'high-responsiveness'}
        isCloudSession={chat?.cloudChat === true}
        cloudArts={NO_FILES}
        freeChatEnabled={isFreeChat(chat, settings)}
        canEdit={!isStreaming}
        userAvatar={userAvatar}
        assistantAvatar="O"
        models={models}
        actions={actions}
      />
    )
  }

  return (
    <MessageList
      core={core}
      sessionId={sessionId}
      messages={messages}
      drawRow={drawRow}
      loadOlder={chat?.hasOlderMessages ? () => void screen.loadOlderPage() : undefined}
    />
  )
}
