import type { ChatMessage } from '@/foundation/records/chat-records'

/** How much of a chat's history fits a model. All counts are tokens unless they say otherwise. */

const DEFAULT_CONTEXT_WINDOW = 128_000
const DEFAULT_MAX_OUTPUT = 8192
const LARGEST_OUTPUT_RESERVE = 16_384
const SMALLEST_RESERVE_OR_BUDGET = 1024
const OUTPUT_SHARE = 0.2
/** Of the window; more than this is compacted. */
const HISTORY_SHARE = 0.8
const SYSTEM_PROMPT_RESERVE = 640
const TOOL_LIST_RESERVE = 384
const TOKENS_PER_TOOL_CALL_MESSAGE = 256

export interface ContextLimits {
  contextWindow?: number
  maxOutputTokens?: number
}

/** The value rounded down; nothing unless it is a finite number above 0. */
function positiveInteger(value: number | null | undefined): number | undefined {
  return value && Number.isFinite(value) && value > 0 ? Math.floor(value) : undefined
}

/** The window to count on. A large window is used in full only when the server says that it works. */
export function resolveContextWindow(model: {
  contextWindow?: number | null
  effectiveContextWindow?: number | null
}): number {
  const window = positiveInteger(model.contextWindow)
  const effective = positiveInteger(model.effectiveContextWindow)
  if (effective) return Math.min(effective, window ?? effective)
  return Math.min(window ?? DEFAULT_CONTEXT_WINDOW, DEFAULT_CONTEXT_WINDOW)
}

const CJK = /[\u3040-\u30ff\u3400-\u9fff\uf900-\ufaff]/g

export function estimateTokens(text: string): number {
  const cjk = text.match(CJK)?.length ?? 0
  return Math.ceil(cjk * 1.5 + (text.length - cjk) / 4)
}

export function estimateMessageTokens(messages: readonly ChatMessage[]): number {
  return messages.reduce(
    (sum, message) =>
      sum +
      estimateTokens(message.content) +
      (message.toolCalls?.length ? TOKENS_PER_TOOL_CALL_MESSAGE : 0),
    0,
  )
}

function outputReserveTokens({ contextWindow, maxOutputTokens }: ContextLimits): number {
  const window = positiveInteger(contextWindow) ?? DEFAULT_CONTEXT_WINDOW
  return Math.min(
    positiveInteger(maxOutputTokens) ?? DEFAULT_MAX_OUTPUT,
    Math.max(SMALLEST_RESERVE_OR_BUDGET, Math.floor(window * OUTPUT_SHARE)),
    LARGEST_OUTPUT_RESERVE,
  )
}

const contextReserves = (limits: ContextLimits) =>
  SYSTEM_PROMPT_RESERVE + TOOL_LIST_RESERVE + outputReserveTokens(limits)

/** What a whole request takes: the history, the system prompt, the tool list and the answer. */
export function estimateRequestTokens(
  messages: readonly ChatMessage[],
  limits: ContextLimits,
): number {
  return estimateMessageTokens(messages) + contextReserves(limits)
}

/** What the history may take before it is compacted. */
export function compactionBudget(limits: ContextLimits): number {
  const window = positiveInteger(limits.contextWindow) ?? DEFAULT_CONTEXT_WINDOW
  return Math.max(
    SMALLEST_RESERVE_OR_BUDGET,
    Math.floor(window * HISTORY_SHARE) - contextReserves(limits),
  )
}
