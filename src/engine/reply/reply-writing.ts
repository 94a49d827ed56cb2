import type {
  ChatMessage,
  ReplyEvent,
  ReplyFacts,
  ToolExecution,
} from '@/foundation/records/chat-records'
import { closeThinkingBeforeNotice } from './cut-off-notice'
import { dropPreparingToolExecutions, upsertToolExecution } from './tool-execution-list'

/** A message of any host's chats, as far as its turns write it. */
type Row = Pick<ChatMessage, 'id' | 'role' | 'content' | 'createdAt'> &
  Partial<Omit<ChatMessage, 'images'>>

type ChunkEvent = Extract<ReplyEvent, { type: 'assistant-chunk' }>

const now = () => new Date().toISOString()

/**
 * The messages with what an event of their turn says; the same list when that is nothing new. Each
 * message that changes is a new one, so that whoever shows the old ones sees what to draw again.
 */
export function writeReplies<Message extends Row>(
  messages: Message[],
  event: ReplyEvent,
): Message[] {
  if (event.type === 'assistant-chunk') return beginNextMessage(messages, event)
  const id = event.type === 'update' ? event.message.id : event.messageId
  // The reply may not be in the list yet: an agent also begins one by itself.
  const hasText = event.type === 'delta' || event.type === 'content-snapshot'
  return changeMessage(hasText ? withReply(messages, id) : messages, id, (message) =>
    writeReply(message, event),
  )
}

/** The message with what an event says of it alone; the same one when that is nothing new. */
export function writeReply<Message extends Row>(message: Message, event: ReplyEvent): Message {
  const changes = changesOf(message, event)
  return changes ? { ...message, ...changes } : message
}

/** The messages with an empty reply of this id at their end, unless they have it. */
export function withReply<Message extends Row>(messages: Message[], id: string): Message[] {
  if (!id || messages.some((message) => message.id === id)) return messages
  return [...messages, newReply(id) as Message]
}

const newReply = (id: string): Row => ({ id, role: 'assistant', content: '', createdAt: now() })

function changeMessage<Message extends Row>(
  messages: Message[],
  id: string,
  change: (message: Message) => Message,
): Message[] {
  const index = messages.findLastIndex((message) => message.id === id)
  const message = messages[index]
  const changed = message && change(message)
  return changed && changed !== message ? messages.with(index, changed) : messages
}

function changesOf(message: Row, event: ReplyEvent): Partial<ChatMessage> | null {
  switch (event.type) {
    case 'delta':
      if (!event.delta && !event.toolExecutions) return null
      return {
        content: message.content + event.delta,
        ...(event.toolExecutions && { toolExecutions: event.toolExecutions }),
      }
    case 'content-snapshot':
      return event.content === message.content ? null : { content: event.content }
    case 'response-started':
      return withoutPreviews(message)
    case 'tool-input':
    case 'tool-start':
    case 'tool-complete':
      return {
        toolExecutions: upsertToolExecution(message.toolExecutions ?? [], event.type, event.tool),
      }
    case 'update':
      return event.message
    case 'done':
    case 'stopped':
      return {
        ...withoutPreviews(message),
        content: closeThinkingBeforeNotice(message.content),
        turnOutcome: event.turnOutcome ?? (event.type === 'done' ? 'complete' : 'stopped'),
        ...endOf(message, event),
      }
    case 'error':
      return {
        ...withoutPreviews(message),
        content: closeThinkingBeforeNotice(message.content),
        turnOutcome: 'error',
        finishTime: now(),
        streamError: event.error,
        streamErrorCode: event.streamErrorCode,
      }
    default:
      return null
  }
}

function endOf(message: Row, event: Extract<ReplyEvent, { type: 'done' | 'stopped' }>) {
  if (event.type === 'stopped') return { finishTime: now() }
  return {
    finishTime: event.finishTime || now(),
    consumedCredits: event.consumedCredits ?? message.consumedCredits,
    modelId: event.modelId || message.modelId,
  } satisfies Record<keyof ReplyFacts, unknown>
}

function withoutPreviews({ toolExecutions = [] }: Row): { toolExecutions: ToolExecution[] } | null {
  const tools = dropPreparingToolExecutions(toolExecutions)
  return tools === toolExecutions ? null : { toolExecutions: tools }
}

/** The agent ended one message of its reply and goes on in the next, as people do when they chat. */
function beginNextMessage<Message extends Row>(messages: Message[], chunk: ChunkEvent): Message[] {
  const { messageId, previousMessageId, chunkIndex } = chunk
  const index = messages.findLastIndex(({ id }) => id === previousMessageId)
  const previous = messages[index]
  const logicalTurnId = previous?.logicalTurnId || chunk.streamId || chunk.turnId
  const sealed = changeMessage(messages, previousMessageId, (message) =>
    message.role === 'assistant'
      ? {
          ...message,
          // The tool that was being prepared runs in the next message.
          ...withoutPreviews(message),
          content: chunk.content || message.content,
          turnOutcome: 'complete',
          finishTime: message.finishTime ?? now(),
          logicalTurnId,
          chunkIndex: chunkIndex > 0 ? chunkIndex - 1 : (message.chunkIndex ?? 0),
        }
      : message,
  )
  if (messages.some(({ id }) => id === messageId)) return sealed
  const next = {
    ...newReply(messageId),
    logicalTurnId,
    chunkIndex,
    ...(previous?.replyToMessageIds?.length && { replyToMessageIds: previous.replyToMessageIds }),
  } as Message
  return sealed.toSpliced(previous ? index + 1 : sealed.length, 0, next)
}
