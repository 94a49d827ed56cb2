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
  const local = messages.find(({ id }) => id === localId)
  if (!local || !serverId || localId === serverId) return null
  const sameOnServer = messages.find(({ id }) => id === serverId)
  if (sameOnServer && (sameOnServer.content || sameOnServer.toolExecutions?.length)) return null

  local.id = serverId
  for (const message of messages) {
    if (!message.replyToMessageIds?.includes(localId)) continue
    message.replyToMessageIds = message.replyToMessageIds.map((id) =>
      id === localId ? serverId : id,
    )
  }
  return messages.filter((message) => message !== sameOnServer)
}
