/*
 * Turns a normalized turn event into the record that the chat keeps, or into null. The ids are
 * built once and the switch on the type adds what each kind carries, so a field that is not named
 * here does not get through, except for "done", which passes on what is left after some fields are
 * removed.
 */
import type { ChatStreamEvent } from '@/foundation/records/chat-records'
import { classifyModelError } from '../model-errors/kinds'
import type { EngineTurnEvent } from './turn-events'

/** The event as the chat's record and the screens take it; null for what only the client sees to. */
export function toChatStreamEvent(
  event: EngineTurnEvent,
  sessionId: string,
): ChatStreamEvent | null {
  const { messageId, streamId, turnId } = event
  // The caller's sessionId replaces the event's own. An empty turnId leaves the key out.
  const ids = { sessionId, messageId, streamId, ...(turnId && { turnId }) }
  switch (event.type) {
    case 'session-preparing':
    case 'response-started':
      return { ...ids, type: event.type }
    case 'delta':
      return { ...ids, type: 'delta', delta: event.delta, toolExecutions: event.toolExecutions }
    case 'content-snapshot':
      return { ...ids, type: 'content-snapshot', content: event.content }
    case 'assistant-chunk': {
      const { type, previousMessageId, chunkIndex, sealedContent: content } = event
      return { ...ids, type, previousMessageId, chunkIndex, content }
    }
    case 'tool-input':
    case 'tool-start':
    case 'tool-complete':
      return { ...ids, type: event.type, tool: event.tool }
    case 'done': {
      // The text and the tools have had events of their own.
      const { content, rawContent, toolExecutions, seq, ...end } = event
      // The ids come last because the rest still holds the event's own sessionId, which would
      // otherwise win.
      return { ...end, ...ids }
    }
    case 'error': {
      const { type, error, code: errorCode } = event
      // An empty error text skips the classification, and the empty string then adds no
      // streamErrorCode.
      const streamErrorCode = error && classifyModelError(error, undefined, { errorCode })
      return { ...ids, type, error, ...(streamErrorCode && { streamErrorCode }) }
    }
    case 'artifact-upsert':
    case 'artifact-delete':
    case 'inline-artifact':
    case 'ask-user':
    case 'ask-user-resolved':
      return null
  }
}
