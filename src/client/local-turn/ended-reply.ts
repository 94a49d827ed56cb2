import { endRunningTools } from '@/engine/reply/tool-execution-list'
import type { ChatMessage, ChatSession, TurnOutcome } from '@/foundation/records/chat-records'
import { timeInChat } from './time-in-chat'

export function failRunningTools(reply: ChatMessage, error?: string): void {
  if (reply.toolExecutions) reply.toolExecutions = endRunningTools(reply.toolExecutions, error)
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
