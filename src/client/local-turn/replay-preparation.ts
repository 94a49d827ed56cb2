import {
  type ContextLimits,
  compactionBudget,
  estimateMessageTokens,
  estimateRequestTokens,
  resolveContextWindow,
} from '@/engine/replay/context-budget'
import {
  applyHarnessTrim,
  buildCompactionSummaryMessage,
  COMPACTION_SUMMARY_PROMPT,
  type Compaction,
} from '@/engine/replay/history-compaction'
import { formatReplayMessages } from '@/engine/replay/replay-format'
import { applyImageReplayStrategy } from '@/foundation/models/image-replay'
import { findModelByName, modelLacksVision } from '@/foundation/models/model-entries'
import type { ChatMessage, CompactionRecord } from '@/foundation/records/chat-records'
import { finiteNumber } from '@/foundation/values/json-values'
import type { ModelRequest } from '../model-call/model-request'
import { askModelAside } from '../model-call/side-question'
import type { TurnClient } from './turn-client'

export interface ReplayPreparationMembers {
  /**
   * The messages as the model reads them again: without markers, shortened where they are too many
   * for it, with images as the settings say. The chat's own messages stay as they are.
   */
  _prepareReplayMessagesForApi(
    sessionId: string,
    messages: readonly ChatMessage[],
    modelId: string,
    signal?: AbortSignal,
  ): Promise<ChatMessage[]>
}

export function replayPreparationMembers(
  client: Pick<
    TurnClient,
    | 'authState'
    | '_appendHarnessEvent'
    | '_availableModels'
    | '_buildLlmMetadata'
    | '_canUseOnlineSummaryScene'
    | '_llmApiKey'
    | '_loadChatSettings'
    | '_persistSessions'
    | '_sessions'
  >,
): ReplayPreparationMembers {
  function resolveMobileContextLimits(): ContextLimits {
    const settings = client.authState.globalSettings ?? {}
    const model = client._availableModels[0]?.capabilities ?? {}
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
  async function generateMobileCompactionSummary(
    sessionId: string,
    messages: readonly ChatMessage[],
    signal?: AbortSignal,
  ): Promise<string | undefined> {
    if (!client._canUseOnlineSummaryScene()) return undefined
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
    const answer = await askModelAside(client, request, signal).catch(() => undefined)
    return answer?.trim()
  }

  async function compact(
    sessionId: string,
    messages: ChatMessage[],
    signal?: AbortSignal,
  ): Promise<Compaction> {
    const limits = resolveMobileContextLimits()
    const trimmed = applyHarnessTrim(messages, limits)
    const { applied, compactBeforeIndex: cut } = trimmed
    if (!applied || estimateMessageTokens(trimmed.messages) <= compactionBudget(limits)) {
      return trimmed
    }
    const old = trimmed.messages.slice(0, cut)
    const summary = await generateMobileCompactionSummary(sessionId, old, signal)
    if (!summary) return trimmed
    const summaryMessage = buildCompactionSummaryMessage(summary, crypto.randomUUID())
    const summarised = [summaryMessage, ...trimmed.messages.slice(cut)]
    return {
      ...trimmed,
      messages: summarised,
      strategy: 'summary-model',
      tokenAfter: estimateRequestTokens(summarised, limits),
    }
  }

  async function recordMobileCompaction(sessionId: string, compaction: Compaction): Promise<void> {
    const session = client._sessions.get(sessionId)
    if (!session) return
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
    session.compactions = [...(session.compactions ?? []), record]
    session.updatedAt = record.createdAt
    client._persistSessions()
    await client._appendHarnessEvent(sessionId, {
      event: 'compaction-applied',
      phase: 'compaction',
      summary: `${strategy}: ${tokenBefore} → ${tokenAfter} tokens`,
      debugContent: JSON.stringify(record, null, 2),
    })
  }

  return {
    async _prepareReplayMessagesForApi(sessionId, messages, modelId, signal) {
      const compaction = await compact(sessionId, formatReplayMessages(messages), signal)
      if (compaction.applied) await recordMobileCompaction(sessionId, compaction)
      const { imageReplayStrategy, imageReplayWindowTurns } = client._loadChatSettings()
      const model = findModelByName(client._availableModels, modelId)
      const modelSupportsVision = !modelLacksVision(modelId, model)
      // The other strategies would send images that such a model refuses, and with them the turn.
      const strategy = modelSupportsVision ? imageReplayStrategy : 'object-storage'
      return applyImageReplayStrategy(compaction.messages, strategy, {
        windowTurns: imageReplayWindowTurns,
        modelSupportsVision,
      })
    },
  }
}
