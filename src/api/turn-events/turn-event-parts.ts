/*
 * Reads tool runs and artifacts out of unchecked values. Each reader copies the fields it knows
 * into a new object and gives undefined when a required one is missing or empty; optional fields
 * of the wrong type are left undefined or get a default.
 */
import type { ToolExecution, TurnArtifact } from '@/foundation/records/chat-records'
import { asText, finiteNumber, isRecord, oneOf } from '@/foundation/values/json-values'

/**
 * Checks only that the value is an array. The type of the items is taken on the caller's word, and
 * the array is not copied.
 */
function asArray<Item>(value: unknown): Item[] | undefined {
  return Array.isArray(value) ? value : undefined
}

/** The tool run that an event names. Its result never travels in events. */
export function normalizeToolExecution(value: unknown): ToolExecution | undefined {
  if (!isRecord(value)) return undefined
  const id = asText(value.id)
  const toolName = asText(value.toolName)
  const status = oneOf(value.status, ['running', 'success', 'error'])
  if (!id || !toolName || !status) return undefined
  return {
    id,
    toolName,
    status,
    preparing: value.preparing === true || undefined,
    arguments: asText(value.arguments),
    summary: asText(value.summary),
    error: asText(value.error),
    durationMs: finiteNumber(value.durationMs),
    images: asArray(value.images),
    links: asArray(value.links),
    structuredPaths: asArray(value.structuredPaths),
  }
}

/** The valid ones of a list; nothing when there is no list. */
export function normalizeToolExecutions(value: unknown): ToolExecution[] | undefined {
  // An invalid entry is dropped without losing the others, and a list with no valid entry gives an
  // empty array.
  return asArray(value)
    ?.map(normalizeToolExecution)
    .filter((tool) => tool !== undefined)
}

export function normalizeTurnArtifact(value: unknown): TurnArtifact | undefined {
  if (!isRecord(value)) return undefined
  const id = asText(value.id)
  const path = asText(value.path)
  const ref = asText(value.ref)
  // Empty texts count as missing here, while the fields below fall back: without a size, for
  // instance, bytes is 0.
  if (!id || !path || !ref) return undefined
  return {
    id,
    path,
    ref,
    mimeType: asText(value.mimeType) ?? 'application/octet-stream',
    bytes: finiteNumber(value.bytes) ?? 0,
    source: asText(value.source) ?? 'unknown',
    createdAt: asText(value.createdAt) ?? '',
    updatedAt: asText(value.updatedAt) ?? '',
  }
}
