import {
  asText,
  finiteNumber,
  isRecord,
  type JsonObject,
  parseJson,
} from '@/foundation/values/json-values'

/** A cloud chat changed, here or on another device. */
export interface ChatNotifySessionUpdate {
  type: 'session.updated'
  sessionId: string
  /** The chat's revision after the change. */
  revision: number
  reason: string
  at: string
  /** What a notification about the change can show. */
  preview?: { text: string; messageId?: string }
  lastReadOrdinal?: number
}

export interface ChatNotifyEgressChange {
  type: 'egress.changed'
  reason: string
  at: string
}

type ChatNotifyMessage =
  | { type: 'ready' }
  | { type: 'pong' }
  | { type: 'error'; code: string }
  | ChatNotifySessionUpdate
  | ChatNotifyEgressChange

/** Null for a message that this client does not know or cannot use. */
export function parseChatNotifyMessage(text: unknown): ChatNotifyMessage | null {
  const message = typeof text === 'string' ? parseJson(text) : undefined
  if (!isRecord(message)) return null
  switch (message.type) {
    case 'ready':
    case 'pong':
      return { type: message.type }
    case 'error':
      return { type: 'error', code: asText(message.code) ?? 'UNKNOWN' }
    case 'session.updated':
      return readSessionUpdate(message)
    case 'egress.changed':
      return { type: 'egress.changed', ...readCause(message) }
    default:
      return null
  }
}

function readSessionUpdate(message: JsonObject): ChatNotifySessionUpdate | null {
  const sessionId = asText(message.sessionId)
  const { revision, preview } = message
  if (!sessionId || typeof revision !== 'number') return null
  const lastReadOrdinal = finiteNumber(message.lastReadOrdinal)
  return {
    type: 'session.updated',
    sessionId,
    revision,
    ...readCause(message),
    ...(hasText(preview) && { preview }),
    ...(lastReadOrdinal !== undefined && { lastReadOrdinal }),
  }
}

function readCause(message: JsonObject): { reason: string; at: string } {
  return {
    reason: asText(message.reason) ?? '',
    at: asText(message.at) ?? new Date().toISOString(),
  }
}

function hasText(value: unknown): value is { text: string } {
  return isRecord(value) && typeof value.text === 'string'
}
