import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import type { ChatSync } from '../cloud-chat/chat-sync'
import { isConnectionFailure } from '../cloud-chat/remote-chat'

/**
 * Whether the server took a message before the connection was lost: only the chat itself can tell.
 * `before` are the messages that it held when the message was sent.
 */
export async function hasArrived(
  sync: Pick<ChatSync, 'refresh'>,
  chat: ChatSession,
  { text, before, error }: { text: string; before: readonly ChatMessage[]; error: unknown },
): Promise<boolean> {
  if (!isConnectionFailure(error)) return false
  const knownIds = new Set(before.map(({ id }) => id))
  if ((await sync.refresh(chat.id)) !== 'ok') return false
  return chat.messages.some(
    ({ id, role, content }) => role === 'user' && !knownIds.has(id) && content.trim() === text,
  )
}
