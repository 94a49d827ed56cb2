import { endRunningTools } from '@/engine/reply/tool-execution-list'
import type { ChatMessage, ChatSession, TurnOutcome } from '@/foundation/records/chat-records'
import { timeInChat } from './time-in-chat'

export function failRunningTools(reply: ChatMessage): void {
  if (reply.toolExecutions) reply.toolExecutions = endRunningTools(reply.toolExecutions)
}

/** Ends a reply whose turn can't end it any more. */
export function endReply(
  session: ChatSession,
  { id }: Pick<ChatMessage, 'id'>,
  turnOutcome: TurnOutcome,
  toolError?: string,
): void {
  const finishTime = timeInChat(session)
  // Lists read a chat's last words again only when the chat has changed.
  session.updatedAt = finishTime
  session.messages = session.messages.map((message) => {
    if (message.id !== id) return message
    const tools = message.toolExecutions
    const toolExecutions = tools && endRunningTools(tools, toolError)
    return { ...message, turnOutcome, finishTime, ...(toolExecutions && { toolExecutions }) }
  })
}
