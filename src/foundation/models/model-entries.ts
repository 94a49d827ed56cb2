import {
  asBoolean,
  finiteNumber,
  isRecord,
  type JsonObject,
  nonEmptyTrimmed,
  positiveNumber,
} from '../values/json-values'
import { isAutoModelId, withoutOnlinePrefix } from './model-choice'

/** What is known of a model; an unknown member is absent. */
export interface ModelCapabilities {
  supportsVision?: boolean
  supportsTools?: boolean
  supportsReasoning?: boolean
  reasoningEfforts?: string[]
  /** Null: the server says that there is none. */
  defaultReasoningEffort?: string | null
  contextWindow?: number
  effectiveContextWindow?: number
  maxOutputTokens?: number
}

/** A model that the server offers. */
export interface ModelEntry {
  name: string
  /** The factor of its credit cost. */
  multiplier: number
  cacheHitMultiplier?: number
  outputMultiplier?: number
  capabilities?: ModelCapabilities
  supportsVision?: boolean
}

/** The names in a list or in a text with commas, each once; nothing when there are none. */
export function parseReasoningEfforts(value: unknown): string[] | undefined {
  const items = typeof value === 'string' ? value.split(',') : value
  if (!Array.isArray(items)) return undefined
  const names = new Set(items.map(nonEmptyTrimmed).filter((name) => name !== undefined))
  return names.size > 0 ? [...names] : undefined
}

function withoutUnknown<Members extends object>(members: Members): Members {
  return Object.fromEntries(
    Object.entries(members).filter(([, value]) => value !== undefined),
  ) as Members
}

/**
 * Servers state capabilities on the entry itself, in its `capabilities` record or in both. The entry
 * wins, except for reasoning.
 */
export function normalizeModelCapabilities(
  entry: Readonly<JsonObject>,
): ModelCapabilities | undefined {
  const inner = isRecord(entry.capabilities) ? entry.capabilities : {}
  const saysNoEffort =
    inner.defaultReasoningEffort === null || entry.defaultReasoningEffort === null
  const capabilities = withoutUnknown<ModelCapabilities>({
    supportsVision: asBoolean(entry.supportsVision) ?? asBoolean(inner.supportsVision),
    supportsTools: asBoolean(entry.supportsTools) ?? asBoolean(inner.supportsTools),
    supportsReasoning: asBoolean(entry.supportsReasoning) ?? asBoolean(inner.supportsReasoning),
    reasoningEfforts:
      parseReasoningEfforts(inner.reasoningEfforts) ??
      parseReasoningEfforts(entry.reasoningEfforts),
    defaultReasoningEffort:
      nonEmptyTrimmed(inner.defaultReasoningEffort) ??
      nonEmptyTrimmed(entry.defaultReasoningEffort) ??
      (saysNoEffort ? null : undefined),
    contextWindow: finiteNumber(entry.contextWindow) ?? finiteNumber(inner.contextWindow),
    effectiveContextWindow:
      positiveNumber(entry.effectiveContextWindow) ?? positiveNumber(inner.effectiveContextWindow),
    maxOutputTokens: finiteNumber(entry.maxOutputTokens) ?? finiteNumber(inner.maxOutputTokens),
  })
  return Object.keys(capabilities).length > 0 ? capabilities : undefined
}

export function normalizeAvailableModel(entry: Readonly<JsonObject>): ModelEntry {
  return withoutUnknown<ModelEntry>({
    name: typeof entry.name === 'string' ? entry.name : '',
    multiplier: finiteNumber(entry.multiplier) ?? 1,
    cacheHitMultiplier: finiteNumber(entry.cacheHitMultiplier),
    outputMultiplier: finiteNumber(entry.outputMultiplier),
    capabilities: normalizeModelCapabilities(entry),
    supportsVision: asBoolean(entry.supportsVision),
  })
}

export function findModelByName<Entry extends { name: string }>(
  entries: readonly Entry[],
  id: string,
): Entry | undefined {
  return entries.find((entry) => entry.name === id || entry.name === withoutOnlinePrefix(id))
}

/** Only a model that is known not to see images lacks vision. */
export function modelLacksVision(id?: string | null, entry?: ModelEntry): boolean {
  if (!id || isAutoModelId(withoutOnlinePrefix(id))) return false
  return entry?.capabilities?.supportsVision === false || entry?.supportsVision === false
}

/** "1.5x"; nothing for a number that cannot be shown. */
export function formatMultiplier(multiplier: number): string | undefined {
  return Number.isFinite(multiplier) ? `${Math.round(multiplier * 100) / 100}x` : undefined
}
