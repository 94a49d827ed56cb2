import {
  type ContextLimits,
  compactionBudget,
  estimateMessageTokens,
  estimateRequestTokens,
  resolveContextWindow,
} from '@/engine/replay/context-budget'
import { formatReplayMessages } from '@/engine/replay/format'
import {
  applyHarnessTrim,
  buildCompactionSummaryMessage,
  COMPACTION_SUMMARY_PROMPT,
  type Compaction,
  newestThatFit,
} from '@/engine/replay/history-compaction'
import { applyImageReplayStrategy } from '@/foundation/models/image-replay'
import { findModelByName, modelLacksVision } from '@/foundation/models/model-entries'
import type { ChatMessage, CompactionRecord } from '@/foundation/records/chat-records'
import { finiteNumber } from '@/foundation/values/json-values'
import type { ModelRequest } from '../model-call/model-request'
import { askModelAside } from '../model-call/side-question'
import type { LocalParts } from './local-parts'

type ReplayParts = Pick<LocalParts, 'account' | 'settings' | 'chats' | 'llmSessions' | 'log'>

/**
 * The messages as the model reads them again: without markers, shortened where they are too many for
 * it, with images as the settings say. The chat's own messages stay as they are.
 */
export async function prepareReplay(
  parts: ReplayParts,
  sessionId: string,
  messages: readonly ChatMessage[],
  modelId: string,
  signal?: AbortSignal,
): Promise<ChatMessage[]> {
  const { account, settings } = parts
  const compaction = await compact(parts, sessionId, formatReplayMessages(messages), signal)
  if (compaction.applied) await recordCompaction(parts, sessionId, compaction)
  const { imageReplayStrategy, imageReplayWindowTurns } = settings.chat()
  const model = findModelByName(account.models, modelId)
  const modelSupportsVision = !modelLacksVision(modelId, model)
  // The other strategies would send images that such a model refuses, and with them the turn.
  const strategy = modelSupportsVision ? imageReplayStrategy : 'object-storage'
  return applyImageReplayStrategy(compaction.messages, strategy, {
    windowTurns: imageReplayWindowTurns,
    modelSupportsVision,
  })
}

function contextLimits(account: ReplayParts['account']): ContextLimits {
  const settings = account.state.globalSettings ?? {}
  const model = account.models[0]?.capabilities ?? {}
  return {
    contextWindow:
      finiteNumber(settings.autoEffectiveContextWindow) ??
      resolveContextWindow({
        contextWindow: model.contextWindow ?? finiteNumber(settings.autoContextWindow),
        effectiveContextWindow: model.effectiveContextWindow,
      }),
    maxOutputTokens: model.maxOutputTokens ?? finiteNumber(settings.autoMaxOutputTokens),
  }
}

/** Nothing when no model may or can sum the messages up; the chat then goes on without. */
async function sumUp(
  parts: ReplayParts,
  sessionId: string,
  messages: readonly ChatMessage[],
  signal?: AbortSignal,
): Promise<string | undefined> {
  if (messages.length === 0 || !parts.account.canAskAside) return undefined
  const text = messages.map(({ role, content }) => `${role}: ${content}`).join('\n\n')
  const request: ModelRequest = {
    source: [sessionId],
    scene: 'compact',
    purpose: 'auxiliary',
    body: {
      max_tokens: 8192,
      temperature: 0.2,
      messages: [
        { role: 'system', content: COMPACTION_SUMMARY_PROMPT },
        { role: 'user', content: text },
      ],
    },
  }
  const answer = await askModelAside(parts, request, signal).catch(() => undefined)
  return answer?.trim()
}

async function compact(
  parts: ReplayParts,
  sessionId: string,
  messages: ChatMessage[],
  signal?: AbortSignal,
): Promise<Compaction> {
  const limits = contextLimits(parts.account)
  const trimmed = applyHarnessTrim(messages, limits)
  const { messages: all, compactBeforeIndex: cut } = trimmed
  const budget = compactionBudget(limits)
  // Of a few long messages, a model may still take more than was counted.
  if (cut === 0 || estimateMessageTokens(all) <= budget) return trimmed
  // A model refuses what is too long for it, and the chat could never go on: the oldest are left out.
  const summary = await sumUp(parts, sessionId, newestThatFit(all.slice(0, cut), budget), signal)
  const shortened = summary
    ? [buildCompactionSummaryMessage(summary, crypto.randomUUID()), ...all.slice(cut)]
    : newestThatFit(all, budget)
  return {
    ...trimmed,
    applied: true,
    messages: shortened,
    strategy: summary ? 'summary-model' : 'harness-trim',
    tokenAfter: estimateRequestTokens(shortened, limits),
  }
}

async function recordCompaction(
  { chats, log }: ReplayParts,
  sessionId: string,
  compaction: Compaction,
): Promise<void> {
  const chat = chats.get(sessionId)
  if (!chat) return
  const { strategy, sourceTurnRange, tokenBefore, tokenAfter } = compaction
  const id = crypto.randomUUID()
  const record: CompactionRecord = {
    id,
    sessionId,
    createdAt: new Date().toISOString(),
    strategy,
    sourceTurnRange,
    tokenBefore,
    tokenAfter,
    compactionGenerationId: id,
  }
  chat.compactions = [...(chat.compactions ?? []), record]
  chat.updatedAt = record.createdAt
  chats.save()
  await log.record(sessionId, {
    event: 'compaction-applied',
    phase: 'compaction',
    summary: `${strategy}: ${tokenBefore} → ${tokenAfter} tokens`,
    debugContent: JSON.stringify(record, null, 2),
  })
}
