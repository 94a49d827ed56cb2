import { type ReceivedAskRequest, readAskRequest } from '@/foundation/records/ask-user-questions'
import type {
  ReplyFacts,
  ToolExecution,
  TurnArtifact,
  TurnOutcome,
} from '@/foundation/records/chat-records'
import {
  asPlainObject,
  asText,
  finiteNumber,
  isRecord,
  type JsonObject,
  oneOf,
} from '@/foundation/values/json-values'
import { normalizeToolExecution, normalizeToolExecutions, normalizeTurnArtifact } from './parts'

const TURN_OUTCOMES = ['complete', 'stopped', 'error', 'interrupted'] as const

/** Empty texts stand for what the source does not name. */
interface TurnIdentity {
  turnId: string
  streamId: string
  sessionId: string
  messageId: string
  /** The place in the server's stream. */
  seq?: number
}

export type TurnEventFields =
  | { type: 'session-preparing' | 'response-started' }
  | { type: 'delta'; delta: string; toolExecutions?: ToolExecution[] }
  | { type: 'content-snapshot'; content: string }
  | {
      /** The reply goes on in a new message, the event's `messageId`. */
      type: 'assistant-chunk'
      previousMessageId: string
      chunkIndex: number
      /** The final text of the previous message; empty when it stays as it is. */
      sealedContent: string
    }
  | { type: 'tool-input'; tool: ToolExecution; inputChars?: number }
  | { type: 'tool-start' | 'tool-complete'; tool: ToolExecution }
  | { type: 'artifact-upsert' | 'artifact-delete'; artifact: TurnArtifact }
  | { type: 'inline-artifact'; artifact: unknown; marker: string }
  | { type: 'ask-user'; request: ReceivedAskRequest }
  | { type: 'ask-user-resolved'; requestId: string }
  | ({
      type: 'done'
      turnOutcome: TurnOutcome
      content?: string
      rawContent?: string
      toolExecutions?: ToolExecution[]
      desktopEnv?: 'used' | 'available'
    } & ReplyFacts)
  | {
      type: 'error'
      error: string
      code?: string
      details?: JsonObject
      turnOutcome?: TurnOutcome
      content?: string
      toolExecutions?: ToolExecution[]
    }

/** What happens in a running turn, as its engine or the server's stream tells it. */
export type EngineTurnEvent = TurnIdentity & TurnEventFields

/** Servers have several names for the end of a turn. */
function canonicalTurnEventType(type: string): string {
  return ['complete', 'completed', 'turn-complete'].includes(type) ? 'done' : type
}

/** Whether this is the last event of its turn. */
export function isTerminalEngineTurnEvent(event: { type: string } | null | undefined): boolean {
  return event?.type === 'done' || event?.type === 'error'
}

/** The event without its identity; nothing for an unknown type, or when it lacks what its type needs. */
function readFields(
  type: EngineTurnEvent['type'],
  raw: JsonObject,
  ids: TurnIdentity,
): TurnEventFields | undefined {
  switch (type) {
    case 'session-preparing':
    case 'response-started':
      return ids.turnId ? { type } : undefined
    case 'delta': {
      const delta = asText(raw.delta)
      if (delta === undefined) return undefined
      return { type, delta, toolExecutions: normalizeToolExecutions(raw.toolExecutions) }
    }
    case 'content-snapshot': {
      const content = asText(raw.content)
      return content === undefined ? undefined : { type, content }
    }
    case 'assistant-chunk': {
      const previousMessageId = asText(raw.previousMessageId)
      if (!previousMessageId || !ids.messageId) return undefined
      const chunkIndex = finiteNumber(raw.chunkIndex) ?? 0
      return { type, previousMessageId, chunkIndex, sealedContent: asText(raw.sealedContent) ?? '' }
    }
    case 'tool-input': {
      const tool = normalizeToolExecution(raw.tool)
      if (!tool) return undefined
      return { type, tool: { ...tool, preparing: true }, inputChars: finiteNumber(raw.inputChars) }
    }
    case 'tool-start':
    case 'tool-complete': {
      const tool = normalizeToolExecution(raw.tool)
      return tool && { type, tool }
    }
    case 'artifact-upsert':
    case 'artifact-delete': {
      const artifact = normalizeTurnArtifact(raw.artifact)
      return artifact && { type, artifact }
    }
    case 'inline-artifact': {
      const marker = asText(raw.marker)
      if (raw.artifact == null || marker === undefined) return undefined
      return { type, artifact: raw.artifact, marker }
    }
    case 'ask-user': {
      const request = readAskRequest(raw.request)
      return request && { type, request }
    }
    case 'ask-user-resolved': {
      const requestId = asText(raw.requestId)
      return requestId ? { type, requestId } : undefined
    }
    case 'done':
      return {
        type,
        turnOutcome: oneOf(raw.turnOutcome, TURN_OUTCOMES) ?? 'complete',
        content: asText(raw.content),
        rawContent: asText(raw.rawContent),
        toolExecutions: normalizeToolExecutions(raw.toolExecutions),
        desktopEnv: oneOf(raw.desktopEnv, ['used', 'available']),
        ...readReplyFacts(raw),
      }
    case 'error':
      return {
        type,
        error: asText(raw.error) ?? 'Turn failed.',
        code: asText(raw.code),
        details: asPlainObject(raw.details),
        turnOutcome:
          raw.turnOutcome == null
            ? undefined
            : (oneOf(raw.turnOutcome, TURN_OUTCOMES) ?? 'complete'),
        content: asText(raw.content),
        toolExecutions: normalizeToolExecutions(raw.toolExecutions),
      }
    default:
      // Only newer servers know others: each type that is named here has its case.
      void (type satisfies never)
      return undefined
  }
}

const readReplyFacts = (raw: JsonObject) =>
  ({
    modelId: asText(raw.modelId),
    finishTime: asText(raw.finishTime),
    consumedCredits: finiteNumber(raw.consumedCredits),
  }) satisfies Record<keyof ReplyFacts, unknown>

/** Turn and stream stand for each other where only one is named; questions have ids of their own. */
function readIdentity(type: string, raw: JsonObject): TurnIdentity {
  const turnId = asText(raw.turnId) ?? ''
  const streamId = asText(raw.streamId) ?? ''
  const ids = {
    turnId,
    streamId,
    sessionId: asText(raw.sessionId) ?? '',
    messageId: asText(raw.messageId) ?? '',
    seq: finiteNumber(raw.seq),
  }
  if (type === 'ask-user-resolved') return ids
  if (type === 'ask-user') {
    const requestId = asText(asPlainObject(raw.request)?.id) ?? ''
    return { ...ids, turnId: turnId || streamId || requestId }
  }
  return { ...ids, turnId: turnId || streamId, streamId: streamId || turnId }
}

/** The event as the client relies on it; null for one that is to be passed over. */
export function normalizeEngineTurnEvent(raw: unknown): EngineTurnEvent | null {
  if (!isRecord(raw)) return null
  const type = canonicalTurnEventType(asText(raw.type) ?? '')
  const ids = readIdentity(type, raw)
  const fields = readFields(type as EngineTurnEvent['type'], raw, ids)
  return fields ? { ...ids, ...fields } : null
}
