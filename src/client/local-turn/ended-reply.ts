import type { ChatMessage, ChatSession, TurnOutcome } from '@/foundation/records/chat-records'
import { timeInChat } from './time-in-chat'

/** No tool runs on once its turn has ended. What a tool said itself of its failure stays. */
export function failRunningTools(
  reply: ChatMessage,
  error = 'Interrupted before completion.',
): void {
  if (!reply.toolExecutions) return
  reply.toolExecutions = reply.toolExecutions.map((tool) =>
    tool.status === 'running' ? { ...tool, status: 'error', error: tool.error || error } : tool,
  )
}

export function endReply(
  session: ChatSession,
  reply: ChatMessage,
  outcome: TurnOutcome,
  toolError?: string,
): void {
  reply.turnOutcome = outcome
  reply.finishTime = timeInChat(session)
  // Lists read a chat's last words again only when the chat has changed.
  session.updatedAt = reply.finishTime
  failRunningTools(reply, toolError)
}
