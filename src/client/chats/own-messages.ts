import { outcomeOfCutOff } from '@/engine/reply/reply-continuation'
import { endRunningTools } from '@/engine/reply/tool-execution-list'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { toEpochMs } from '@/foundation/records/session-times'
import { cutText } from '@/foundation/values/cut-text'

const UNTITLED = ['', 'New Chat', 'New chat']
const MAX_TITLE_LENGTH = 48

type NewMessage = Pick<ChatMessage, 'role' | 'content'> & Partial<ChatMessage>

/**
 * When something happens in a chat on this device: now, but after all that happened before. Messages
 * are shown by their times, and a clock that was set back would put new ones above old ones.
 */
export function timeInChat({ messages }: Pick<ChatSession, 'messages'>): string {
  const latest = messages.reduce(
    (time, { createdAt, finishTime }) => Math.max(time, toEpochMs(finishTime ?? createdAt)),
    0,
  )
  return new Date(Math.max(Date.now(), latest + 1)).toISOString()
}

export function addMessage(session: ChatSession, fields: NewMessage): ChatMessage {
  const message = { id: crypto.randomUUID(), createdAt: timeInChat(session), ...fields }
  session.messages = [...session.messages, message]
  session.updatedAt = message.createdAt
  return message
}

/** What changes about a message that the server has just taken: it stands after those taken before. */
export const takenByServer = (session: ChatSession) => ({
  clientDelivery: undefined,
  createdAt: timeInChat(session),
})

/** Names an untitled chat after its first message; false when it has a name or more messages. */
export function titleAfterFirstMessage(session: ChatSession): boolean {
  const [first, ...others] = session.messages.filter((message) => message.role === 'user')
  if (!first || others.length > 0 || !UNTITLED.includes(session.title)) return false
  const title = first.content.trim() || first.images?.[0]?.fileName || 'Image'
  session.title = cutText(title, MAX_TITLE_LENGTH)
  return true
}

export function failRunningTools(reply: ChatMessage): void {
  if (reply.toolExecutions) reply.toolExecutions = endRunningTools(reply.toolExecutions)
}

/** Ends a reply whose turn can't end it any more. */
export function endReply(
  session: ChatSession,
  reply: ChatMessage,
  outcome: 'stopped' | 'interrupted',
  toolError?: string,
): void {
  const now = timeInChat(session)
  const turnOutcome = outcomeOfCutOff(reply, outcome)
  // With the time of its end, its agent would read that the user stopped it.
  const finishTime = turnOutcome === outcome ? now : undefined
  // Lists read a chat's last words again only when the chat has changed.
  session.updatedAt = now
  session.messages = session.messages.map((message) => {
    if (message.id !== reply.id) return message
    const tools = message.toolExecutions
    const toolExecutions = tools && endRunningTools(tools, toolError)
    return { ...message, turnOutcome, finishTime, ...(toolExecutions && { toolExecutions }) }
  })
}
