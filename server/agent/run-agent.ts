import { randomUUID } from 'node:crypto'
import { CONTENT_FILTERED_MESSAGE } from '@/api/model-errors/texts'
import type { TurnEventFields } from '@/api/turn-events/turn-events'
import { readCompletionDelta } from '@/engine/llm/completion-delta'
import type { DeliveryMode } from '@/engine/turn/narration'
import {
  type ModelToolCall,
  readBegunArguments,
  readToolArguments,
} from '@/engine/turn/tool-call-chunks'
import type {
  CompletionCall,
  CompletionChunk,
  TurnMessage,
  TurnRunContext,
  TurnRunResult,
} from '@/engine/turn/turn-host'
import { runTurn } from '@/engine/turn/turn-runner'
import type { NarrationPolicy } from '@/foundation/records/chat-records'
import { type CompletionOptions, type LanguageModel, ModelError } from '../model/completion'
import type { AgentTool } from './agent-tool'

export const MAX_ROUNDS = 25

/** For faults of this server, which its users can do nothing about. */
export const REPLY_FAILED = "The reply failed. The server's console says more."

/** What every agent works in; its tools may ask for more. */
interface AgentContext {
  signal: AbortSignal
  /** Hears of all that happens; in the end of a `done` or an `error`. */
  tell(event: TurnEventFields): void
}

interface AgentTask<Context extends AgentContext> {
  model: LanguageModel
  messages: TurnMessage[]
  tools: AgentTool<Context>[]
  context: Context
  ids: Pick<
    TurnRunContext,
    'turnId' | 'streamId' | 'sessionId' | 'messageId' | 'initialToolExecutions'
  >
  reasoningEffort?: string
  language?: CompletionOptions['language']
  narrationPolicy?: NarrationPolicy
  deliveryMode?: DeliveryMode
  /** Called before each answer of the model; a background task may be held here. */
  beforeAnswer?: () => Promise<void>
}

/** Runs an agent of this server until it calls no more tools. Never fails: the result says how it went. */
export function runAgent<Context extends AgentContext>(
  task: AgentTask<Context>,
): Promise<TurnRunResult> {
  const { tools, context, ids, messages, reasoningEffort } = task
  const { narrationPolicy = 'accumulate', deliveryMode } = task
  const { signal, tell } = context
  const definitions = tools.map(({ name, description, parameters }) => ({
    type: 'function' as const,
    function: { name, description, parameters },
  }))
  const toolOf = (call: ModelToolCall) => tools.find(({ name }) => name === call.function.name)
  const argumentsOf = (call: ModelToolCall) => readToolArguments(call.function.arguments) ?? {}
  let chunkIndex = 0
  return runTurn(
    {
      config: { maxToolIterations: MAX_ROUNDS, narrationPolicy, deliveryMode },
      persistence: { emit: tell },
      tools: {
        listTools: async () => definitions,
        describeCall: (call) =>
          toolOf(call)?.announce?.(readBegunArguments(call.function.arguments)),
        async executeTool(call) {
          const tool = toolOf(call)
          if (!tool) throw new Error(`Unknown tool: ${call.function.name}`)
          return tool.run(argumentsOf(call), context)
        },
      },
      llm: { streamCompletion: (call) => streamAnswer(task, call) },
      delivery: {
        openNextChunk: async () => ({ messageId: randomUUID(), chunkIndex: ++chunkIndex }),
      },
    },
    { ...ids, signal, messages, reasoningEffort },
  )
}

async function* streamAnswer(
  { model, language, beforeAnswer }: Pick<AgentTask<never>, 'model' | 'language' | 'beforeAnswer'>,
  { messages, tools, signal, reasoningEffort: reasoning_effort }: CompletionCall,
): AsyncGenerator<CompletionChunk> {
  await beforeAnswer?.()
  const request = {
    messages,
    ...(tools && { tools }),
    ...(reasoning_effort && { reasoning_effort }),
  }
  try {
    for await (const chunk of await model.complete(request, { signal, language })) {
      const delta = readCompletionDelta(chunk)
      if (!delta) continue
      if (delta.reasoning) yield { kind: 'reasoning', delta: delta.reasoning }
      if (delta.answer) yield { kind: 'text', delta: delta.answer }
      for (const fragment of delta.toolCalls) yield { kind: 'tool-call', ...fragment }
      if (delta.finish === 'cut-off') yield { kind: 'cut-off' }
      if (delta.finish === 'moderated') {
        throw new ModelError(CONTENT_FILTERED_MESSAGE, 400, 'CONTENT_FILTERED')
      }
    }
  } catch (error) {
    if (signal.aborted || error instanceof ModelError) throw error
    console.error('A reply failed:', error)
    throw new ModelError(REPLY_FAILED, 500)
  }
}
