import type { SessionDetail } from '@/client/chats/session-records'
import { CloudChatCancelledError } from '@/client/cloud-turn/sending'
import type { RunningTurn } from '@/client/turns/running-turns'
import type { ChatMessage, GivenMessage } from '@/foundation/records/chat-records'
import { givenIn } from '@/foundation/records/message-reader'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { NEW_CHAT_ID, shownChat } from '../state/chat-screen-state'

interface Making {
  cloudChat: boolean
  chat: Promise<SessionDetail>
}

/**
 * Makes the chat of a first message, which is on screen meanwhile: the server may take its time.
 * The new chat is opened unless the user has gone elsewhere. Fails when the user stopped it.
 */
type MakeChatFor = (
  message: GivenMessage,
  cloudChat: boolean,
  onMade: (chatId: string) => Promise<void>,
) => Promise<string>

export function chatMaker({ client, store, markAsked, go }: ChatScreenCore): MakeChatFor {
  /** What is sent after a first message that was stopped gets its chat: else that would stay empty. */
  let making: Making | null = null

  return async (message, cloudChat, onMade) => {
    const provisional = provisionalChat(message, cloudChat)
    const isShown = () => shownChat(store.get()) === provisional
    const turn: RunningTurn = { phase: 'running' }
    const isAsked = () => store.get().askedTurns[NEW_CHAT_ID] === turn
    markAsked(NEW_CHAT_ID, turn)
    // What was spoken may come when the user looks at another chat by then.
    store.set({ newChat: provisional, ...(!store.get().selectedId && { openChat: provisional }) })
    if (making?.cloudChat !== cloudChat) {
      making = { cloudChat, chat: client.createSession({ cloudChat }) }
    }
    const own = making
    try {
      const chat = await own.chat
      await onMade(chat.id)
      const isStopped = !isAsked()
      if (!isStopped) markAsked(chat.id, turn)
      if (isShown()) {
        store.set({ openChat: isStopped ? chat : { ...chat, messages: provisional.messages } })
        go({ selectedId: chat.id })
      }
      if (isStopped) throw new CloudChatCancelledError()
      return chat.id
    } catch (error) {
      // Whoever gave the message up need not hear why its chat could not be made.
      throw isAsked() ? error : new CloudChatCancelledError()
    } finally {
      if (making === own) making = null
      if (isAsked()) markAsked(NEW_CHAT_ID, null)
      if (isShown()) store.set({ openChat: null })
      if (store.get().newChat === provisional) store.set({ newChat: null })
    }
  }
}

function provisionalChat(message: GivenMessage, cloudChat: boolean): SessionDetail {
  const createdAt = new Date().toISOString()
  const question: ChatMessage = {
    id: 'first-question',
    role: 'user',
    ...givenIn(message),
    createdAt,
    ...(cloudChat && { clientDelivery: 'sending' }),
  }
  const reply: ChatMessage = { id: 'first-reply', role: 'assistant', content: '', createdAt }
  return {
    id: NEW_CHAT_ID,
    kind: 'cli',
    title: '',
    messages: [question, reply],
    artifacts: [],
    createdAt,
    updatedAt: createdAt,
    workspaceId: NEW_CHAT_ID,
    workingDirectory: '',
    modelId: '',
    pinnedAt: null,
    archivedAt: null,
    cloudChat,
  }
}
