import type { SessionDetail } from '@/client/chats/session-records'
import { writeReplies } from '@/engine/reply/reply-writing'
import type { ChatStreamEvent } from '@/foundation/records/chat-records'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { followTurn } from '../state/turn-state'
import type { ChatErrors } from './chat-error-notice'
import { TextQueue } from './text-queue'

/** Follows the turns of all chats, and the text of the open one, until the returned function is called. */
export function followChatStream(core: ChatScreenCore, errors: ChatErrors): () => void {
  const texts = new TextQueue((delta) =>
    core.changeOpenChat(delta.sessionId, (chat) => applyStreamEvent(chat, delta)),
  )
  core.onTakeOver(texts.drop)
  const stopListening = core.client.onChatStream((event) =>
    handleChatStreamEvent(core, errors, texts, event),
  )
  return () => {
    stopListening()
    texts.close()
  }
}

function handleChatStreamEvent(
  core: ChatScreenCore,
  errors: ChatErrors,
  texts: TextQueue,
  event: ChatStreamEvent,
): void {
  const { client, store } = core
  const { type, sessionId } = event

  if (type === 'delta') {
    if (store.get().openChat?.id === sessionId) texts.add(event)
  } else {
    // Whatever else happens in a reply happens after the text that came before it.
    texts.flush()
    core.changeOpenChat(sessionId, (chat) => applyStreamEvent(chat, event))
  }

  const isLate = type === 'delta' && !client.isSessionTurnActive(sessionId)
  if (!isLate) store.set((turns) => followTurn(turns, event))
  if (store.get().selectedId === sessionId) store.set({ continueStarting: false })

  if (type === 'send-failed') {
    client.getSession(sessionId).then(core.takeOver, () => undefined)
  } else if (type === 'done' || type === 'error' || type === 'stopped') {
    showEnd(core, errors, event)
  }
}

function showEnd(
  core: ChatScreenCore,
  errors: ChatErrors,
  event: Extract<ChatStreamEvent, { type: 'done' | 'error' | 'stopped' }>,
): void {
  const { type, sessionId, messageId } = event
  if (event.type === 'error' && event.error) {
    const { error, streamErrorCode: code } = event
    errors.showChatError(sessionId, 'stream-error', {
      messageId,
      error,
      code,
      turnOutcome: 'error',
    })
  } else if (type === 'done') {
    errors.clearChatError(sessionId)
  }
  // The client's record now says how the reply ended, what it cost and which model wrote it.
  const chat = core.client.getSessionSync(sessionId)
  if (chat) core.takeOver(chat)
  if (type !== 'stopped') {
    core.setSessionAttention(sessionId, core.isViewingSession(sessionId) ? null : type)
  }
}

/** How a turn ended is not told here: the client's own record then holds the whole reply. */
function applyStreamEvent(chat: SessionDetail, event: ChatStreamEvent): SessionDetail {
  switch (event.type) {
    case 'workspace-artifact':
      return { ...chat, workspaceArtifacts: event.workspaceArtifacts }
    case 'done':
    case 'error':
    case 'stopped':
      return chat
    default: {
      const messages = writeReplies(chat.messages, event)
      return messages === chat.messages ? chat : { ...chat, messages }
    }
  }
}
