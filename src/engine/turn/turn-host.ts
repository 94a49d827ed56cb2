import type { EngineTurnEvent, TurnQuestions } from '@/api/turn-events/turn-events'
import type { ToolExecution } from '@/foundation/records/chat-records'
import type { JsonObject } from '@/foundation/values/json-values'
import type { ModelToolCall, ToolCallFragment } from './tool-call-chunks'

/** A message in the form of the chat-completions interface. */
export type TurnMessage = JsonObject & { role: string }

export interface TurnCapabilities {
  vault: boolean
  sandbox: boolean
  mcp: boolean
  askUser: boolean
  /** Nobody is there to answer. */
  headless: boolean
}

export type CompletionChunk =
  | { kind: 'usage'; actualModel?: string }
  | ({ kind: 'tool-call' } & ToolCallFragment)
  | { kind: 'artifact'; artifact: unknown; marker: string }
  | { kind: 'reasoning' | 'text'; delta: string }

export interface TurnToolContext {
  turnId: string
  sessionId: string
  streamId: string
  messageId: string
  signal: AbortSignal
  capabilities: TurnCapabilities
}

export interface ToolOutcome
  extends Pick<ToolExecution, 'error' | 'summary' | 'links' | 'images' | 'structuredPaths'> {
  text: string
  askUserRequest?: TurnQuestions
  followUpMessages?: TurnMessage[]
}

export interface TurnLatency {
  llmRequestStartedAt?: string
  firstTokenAt?: string
  llmTtftMs?: number
  llmRoundCount: number
  toolCount: number
  toolMsSum: number
  engineMs: number
}

/** What a turn needs of the program that runs it. */
export interface TurnHost {
  capabilities?: Partial<TurnCapabilities>
  config?: {
    maxToolIterations?: unknown
    /** What happens after the last round of tools: a notice, or one more answer without tools. */
    toolBudgetExhaustedMode?: 'hint' | 'final-completion'
    narrationPolicy?: unknown
    deliveryMode?: unknown
  }
  persistence: {
    emit(event: EngineTurnEvent & { latency?: TurnLatency }): void | Promise<void>
  }
  memory?: { buildContext?(context: TurnToolContext): Promise<string | undefined> }
  tools: {
    listTools(context: TurnToolContext): Promise<unknown[]>
    executeTool(call: ModelToolCall, context: TurnToolContext): Promise<ToolOutcome>
  }
  llm: {
    streamCompletion(request: {
      messages: TurnMessage[]
      tools?: unknown[]
      signal: AbortSignal
      modelId?: string
      reasoningEffort?: string
    }): AsyncIterable<CompletionChunk>
  }
  delivery?: {
    /** Starts the message in which the reply goes on. */
    openNextChunk?(sealed: {
      previousMessageId: string
      sealedContent: string
      sealedRawContent: string
    }): Promise<{ messageId: string; chunkIndex: number }>
  }
}

export interface TurnRunContext {
  turnId: string
  sessionId: string
  streamId: string
  /** The reply that is being written. */
  messageId: string
  signal: AbortSignal
  messages: readonly TurnMessage[]
  modelId?: string
  reasoningEffort?: string
  /** What a reply that was cut off holds already. */
  initialAssistantContent?: string
  initialRawContent?: string
  initialToolExecutions?: readonly ToolExecution[]
}

export interface TurnRunResult {
  outcome: 'complete' | 'stopped' | 'error'
  content: string
  rawContent: string
  toolExecutions: ToolExecution[]
  modelId?: string
  hitToolIterationLimit: boolean
  error?: string
  latency: TurnLatency
}
