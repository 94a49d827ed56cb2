import type { SessionDetail } from '@/client/sessions/session-records'
import {
  dropPreparingToolExecutions,
  upsertToolExecution,
} from '@/engine/reply/tool-execution-list'
import type { ChatMessage, ChatStreamEvent } from '@/foundation/records/chat-records'

type EventOf<Type extends ChatStreamEvent['type']> = Extract<ChatStreamEvent, { type: Type }>

/**
 * The chat with what an event of its running turn says; the same record when that is nothing new.
 * How a turn ended is not told here: the client's own record then holds the whole reply.
 */
export function applyStreamEvent(chat: SessionDetail, event: ChatStreamEvent): SessionDetail {
  const { messageId } = event
  switch (event.type) {
    case 'delta':
      return changeReply(chat, messageId, (reply) => ({
        content: reply.content + event.delta,
        toolExecutions: event.toolExecutions ?? reply.toolExecutions,
      }))
    case 'content-snapshot':
      return changeReply(chat, messageId, () => ({ content: event.content }))
    case 'assistant-chunk':
      return beginNextMessage(chat, event)
    case 'response-started':
      return changeMessage(chat, messageId, ({ toolExecutions }) =>
        toolExecutions?.some((tool) => tool.preparing)
          ? { toolExecutions: dropPreparingToolExecutions(toolExecutions) }
          : null,
      )
    case 'tool-input':
    case 'tool-start':
    case 'tool-complete':
      return changeMessage(chat, messageId, ({ toolExecutions = [] }) => ({
        toolExecutions: upsertToolExecution(toolExecutions, event.type, event.tool),
      }))
    case 'update':
      return changeMessage(chat, event.message.id, () => event.message)
    case 'workspace-artifact':
      return { ...chat, workspaceArtifacts: event.workspaceArtifacts }
    default:
      return chat
  }
}

function changeMessage(
  chat: SessionDetail,
  messageId: string,
  change: (message: ChatMessage) => Partial<ChatMessage> | null,
): SessionDetail {
  const index = chat.messages.findLastIndex(({ id }) => id === messageId)
  const message = chat.messages[index]
  const changes = message && change(message)
  if (!changes) return chat
  const messages = [...chat.messages]
  messages[index] = { ...message, ...changes }
  return { ...chat, messages }
}

/** The reply may not be in the list yet: the client began it by itself. */
function changeReply(
  chat: SessionDetail,
  messageId: string,
  change: (reply: ChatMessage) => Partial<ChatMessage>,
): SessionDetail {
  if (chat.messages.some(({ id }) => id === messageId)) {
    return changeMessage(chat, messageId, change)
  }
  const reply = newReply(messageId)
  return { ...chat, messages: [...chat.messages, { ...reply, ...change(reply) }] }
}

const newReply = (id: string): ChatMessage => ({
  id,
  role: 'assistant',
  content: '',
  createdAt: new Date().toISOString(),
})

/** The server ended one message of a reply and goes on in the next, as people do when they chat. */
function beginNextMessage(chat: SessionDetail, chunk: EventOf<'assistant-chunk'>): SessionDetail {
  const { messageId, previousMessageId, chunkIndex, content } = chunk
  const ended = changeMessage(chat, previousMessageId, (previous) => ({
    content: content || previous.content,
    // The tool that was being prepared runs in the next message.
    toolExecutions: previous.toolExecutions && dropPreparingToolExecutions(previous.toolExecutions),
    turnOutcome: 'complete',
    finishTime: previous.finishTime ?? new Date().toISOString(),
    chunkIndex: previous.chunkIndex ?? (chunkIndex > 0 ? 0 : undefined),
  }))
  if (ended.messages.some(({ id }) => id === messageId)) return ended
  const previous = ended.messages.find(({ id }) => id === previousMessageId)
  const next: ChatMessage = {
    ...newReply(messageId),
    logicalTurnId: previous?.logicalTurnId,
    chunkIndex,
    replyToMessageIds: previous?.replyToMessageIds,
  }
  return { ...ended, messages: [...ended.messages, next] }
}
