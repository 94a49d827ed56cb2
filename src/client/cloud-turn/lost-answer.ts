import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { isConnectionFailure } from '../cloud-chat/request-failures'
import type { MobileClient } from '../mobile-client'

/**
 * Whether the server took a message before the connection was lost: only the chat itself can tell.
 * `before` are the messages that it held when the message was sent.
 */
export async function hasArrived(
  client: Pick<MobileClient, '_refreshCloudSession'>,
  session: ChatSession,
  { text, before, error }: { text: string; before: readonly ChatMessage[]; error: unknown },
): Promise<boolean> {
  if (!isConnectionFailure(error)) return false
  const knownIds = new Set(before.map(({ id }) => id))
  if ((await client._refreshCloudSession(session.id)) !== 'ok') return false
  return session.messages.some(
    ({ id, role, content }) => role === 'user' && !knownIds.has(id) && content.trim() === text,
  )
}
