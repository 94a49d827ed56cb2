import type { ChatMessage } from '@/foundation/records/chat-records'

/**
 * Gives a message that was made on this device the id under which the server took it. Null when
 * the server's message stands in the list already and says something.
 */
export function rebindMessageId(
  messages: ChatMessage[],
  localId: string,
  serverId: string,
): ChatMessage[] | null {
  if (!serverId || localId === serverId || !messages.some(({ id }) => id === localId)) return null
  const sameOnServer = messages.find(({ id }) => id === serverId)
  if (sameOnServer && (sameOnServer.content || sameOnServer.toolExecutions?.length)) return null

  const rebound = (id: string) => (id === localId ? serverId : id)
  return messages.flatMap((message) => {
    if (message === sameOnServer) return []
    const { id, replyToMessageIds } = message
    if (id !== localId && !replyToMessageIds?.includes(localId)) return message
    return {
      ...message,
      id: rebound(id),
      ...(replyToMessageIds && { replyToMessageIds: replyToMessageIds.map(rebound) }),
    }
  })
}
