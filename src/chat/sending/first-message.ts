import type { SessionDetail } from '@/client/chats/session-records'
import { CloudChatCancelledError } from '@/client/cloud-turn/sending'
import type { ChatMessage, MessageImage } from '@/foundation/records/chat-records'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { NEW_CHAT_ID } from '../state/chat-screen-state'
import { beginTurn, endTurn } from '../state/turn-state'

interface FirstMessage {
  text: string
  images: MessageImage[]
}

/**
 * Makes the chat of a first message, which is on screen meanwhile: the server may take its time.
 * The new chat is opened unless the user has gone elsewhere. Fails when the user stopped it.
 */
export async function makeChatFor(
  { client, store, startingTurns, select }: ChatScreenCore,
  message: FirstMessage,
  cloudChat: boolean,
  onMade: (chatId: string) => Promise<void>,
): Promise<string> {
  const provisional = provisionalChat(message, cloudChat)
  const isShown = () => store.get().openChat === provisional
  startingTurns.add(NEW_CHAT_ID)
  store.set((turns) => ({ openChat: provisional, ...beginTurn(turns, NEW_CHAT_ID) }))
  try {
    const chat = await client.createSession({ cloudChat })
    await onMade(chat.id)
    const isStopped = !(NEW_CHAT_ID in store.get().streamingBySession)
    if (!isStopped) {
      startingTurns.add(chat.id)
      store.set((turns) => beginTurn(turns, chat.id))
    }
    if (isShown()) {
      store.set({ openChat: isStopped ? chat : { ...chat, messages: provisional.messages } })
      select(chat.id)
    }
    if (isStopped) throw new CloudChatCancelledError()
    return chat.id
  } finally {
    startingTurns.delete(NEW_CHAT_ID)
    store.set((turns) => endTurn(turns, NEW_CHAT_ID))
    if (isShown()) store.set({ openChat: null })
  }
}

function provisionalChat({ text, images }: FirstMessage, cloudChat: boolean): SessionDetail {
  const createdAt = new Date().toISOString()
  const question: ChatMessage = {
    id: 'first-question',
    role: 'user',
    content: text,
    createdAt,
    ...(images.length > 0 && { images }),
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
