import type { EngineTurnEvent } from '@/api/turn-events/turn-events'
import type { ModelMessage } from '@/foundation/models/model-messages'
import type { ReceivedAskRequest } from '@/foundation/records/ask-user-questions'
import type { ToolExecution } from '@/foundation/records/chat-records'
import type { ModelToolCall, ToolCallFragment } from './tool-call-chunks'

/** A message between a host and its model; the last two kinds exist only within a turn. */
export type TurnMessage =
  | ModelMessage
  | { role: 'system'; content: string }
  | { role: 'assistant'; content: string | null; tool_calls: ModelToolCall[] }
  | { role: 'tool'; tool_call_id: string; name: string; content: string }

/** A tool as the model is told of it. */
export interface ModelTool {
  type: 'function'
  function: { name: string; description?: string; parameters?: object }
}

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
  /** The model had more to say than it may; a tool call may have lost its end. */
  | { kind: 'cut-off' }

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
  askUserRequest?: ReceivedAskRequest
  followUpMessages?: TurnMessage[]
  /** The reply is over with this, as when the user puts off what it needs to know. */
  endsTurn?: true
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

/** One question to the model. */
export interface CompletionCall {
  messages: TurnMessage[]
  /** Absent when the model may call none. */
  tools?: ModelTool[]
  signal: AbortSignal
  modelId?: string
  reasoningEffort?: string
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
    listTools(context: TurnToolContext): Promise<ModelTool[]>
    /**
     * One line for the user while the call runs; without this it is the tool's name. May fail: what
     * is wrong with a call is for the model to hear of.
     */
    describeCall?(call: ModelToolCall): string | undefined
    executeTool(call: ModelToolCall, context: TurnToolContext): Promise<ToolOutcome>
  }
  llm: {
    streamCompletion(call: CompletionCall): AsyncIterable<CompletionChunk>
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
