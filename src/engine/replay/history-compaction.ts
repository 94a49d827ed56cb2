import type { ChatMessage, CompactionRecord } from '@/foundation/records/chat-records'
import { cutText } from '@/foundation/values/cut-text'
import { isRecord } from '@/foundation/values/json-values'
import {
  type ContextLimits,
  compactionBudget,
  estimateMessageTokens,
  estimateRequestTokens,
} from './context-budget'
import { RESULTS_ORIGIN } from './format'

const MIN_USER_TURNS = 2
/** So many of the last replies stay whole, and all that follows the first of them. */
const FULL_REPLIES = 6
const TOOL_RESULT_CHARS = 400
const MESSAGE_CHARS = 1200

export type Compaction = Pick<
  CompactionRecord,
  'strategy' | 'sourceTurnRange' | 'tokenBefore' | 'tokenAfter'
> & {
  messages: ChatMessage[]
  applied: boolean
  /** The place of the first message that stays whole; the ones before may also be summed up. */
  compactBeforeIndex: number
}

function truncateForCompaction(text: string, limit: number): string {
  return text.length <= limit ? text : `${cutText(text, limit)}… [truncated for compaction]`
}

const TOOL_RESULT_BLOCK = /(<orbel-tool-result[^>]*>\n)([\s\S]*?)(\n<\/orbel-tool-result>)/g

function truncateToolResultBlocks(text: string): string {
  return text.replace(
    TOOL_RESULT_BLOCK,
    (_, opening: string, body: string, closing: string) =>
      opening + truncateForCompaction(body, TOOL_RESULT_CHARS) + closing,
  )
}

function trimMessageForCompaction(message: ChatMessage): ChatMessage {
  const content = truncateForCompaction(truncateToolResultBlocks(message.content), MESSAGE_CHARS)
  const toolCalls = message.toolCalls?.map((call) =>
    isRecord(call) && typeof call.result === 'string'
      ? { ...call, result: truncateForCompaction(call.result, TOOL_RESULT_CHARS) }
      : call,
  )
  return toolCalls ? { ...message, content, toolCalls } : { ...message, content }
}

/** Shortens the old part of a history that is too long for the model, where that helps. */
export function applyHarnessTrim(messages: ChatMessage[], limits: ContextLimits): Compaction {
  const tokenBefore = estimateRequestTokens(messages, limits)
  const unchanged: Compaction = {
    messages,
    applied: false,
    strategy: 'harness-trim',
    tokenBefore,
    tokenAfter: tokenBefore,
    sourceTurnRange: [0, 0],
    compactBeforeIndex: 0,
  }
  const userTurns = messages.filter((message) => message.role === 'user').length
  const fits = estimateMessageTokens(messages) <= compactionBudget(limits)
  if (userTurns < MIN_USER_TURNS || fits) return unchanged

  const replies = messages.flatMap((message, index) => (message.role === 'assistant' ? index : []))
  const firstOld = replies[0]
  const lastOld = replies.at(-FULL_REPLIES - 1)
  const cut = replies.at(-FULL_REPLIES)
  if (firstOld === undefined || lastOld === undefined || cut === undefined) return unchanged

  const trimmed = [...messages.slice(0, cut).map(trimMessageForCompaction), ...messages.slice(cut)]
  const tokenAfter = estimateRequestTokens(trimmed, limits)
  const untrimmed: Compaction = {
    ...unchanged,
    sourceTurnRange: [firstOld, lastOld],
    compactBeforeIndex: cut,
  }
  if (tokenAfter >= tokenBefore) return untrimmed
  return { ...untrimmed, messages: trimmed, applied: true, tokenAfter }
}

/**
 * The messages without the oldest, where all of them take more than so many tokens: from one of the user on,
 * as endpoints refuse others. The newest of the user stays, however long it is.
 */
export function newestThatFit(messages: ChatMessage[], maxTokens: number): ChatMessage[] {
  let tokens = 0
  let first = messages.length
  for (const [index, message] of [...messages.entries()].reverse()) {
    tokens += estimateMessageTokens([message])
    if (tokens > maxTokens && first < messages.length) return messages.slice(first)
    // What its tools gave means nothing to a model without the question.
    if (message.role === 'user' && message.origin !== RESULTS_ORIGIN) first = index
  }
  return messages
}

/** What a model is asked for when trimming is not enough. */
export const COMPACTION_SUMMARY_PROMPT = `Summarize the earlier part of this conversation for context continuation.
Include: user goals, decisions made, key file paths, unfinished tasks, and important tool outcomes.
Output plain text only — no quotes or preamble.`

/** Stands in a history for the messages that it sums up. */
export function buildCompactionSummaryMessage(
  summary: string,
  generationId: string,
  createdAt = new Date().toISOString(),
): ChatMessage {
  const heading = `[Earlier conversation summary — compaction-generation-id=${generationId}]`
  return {
    id: `compaction-${generationId}`,
    role: 'user',
    content: `${heading}\n${summary.trim()}`,
    createdAt,
  }
}
