import type { ModelToolCall } from '@/engine/turn/tool-call-chunks'

/** The chat-completions format, as far as the server reads and writes it. */

export type ContentPart =
  { type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } }

export interface ModelMessage {
  role: 'system' | 'user' | 'assistant' | 'tool'
  content: string | ContentPart[] | null
  tool_calls?: ModelToolCall[]
  tool_call_id?: string
  name?: string
}

export function textOf({ content }: ModelMessage): string {
  if (!Array.isArray(content)) return content ?? ''
  return content.map((part) => (part.type === 'text' ? part.text : '')).join('\n')
}

const TOOL_RESULTS = /^\s*<orbel-tool-result/

/** Other messages of this role tell what written tool calls have found. */
export const isFromUser = (message: ModelMessage) =>
  message.role === 'user' && !TOOL_RESULTS.test(textOf(message))

interface ToolDefinition {
  type: 'function'
  function: { name: string; description?: string; parameters?: unknown }
}

export interface CompletionRequest {
  messages: ModelMessage[]
  model?: string
  tools?: ToolDefinition[]
  reasoning_effort?: string
  [option: string]: unknown
}

/** A piece of a tool call; the pieces of one call share its index. */
interface ToolCallDelta {
  index: number
  id?: string
  type?: 'function'
  function?: { name?: string; arguments?: string }
}

export interface CompletionChoice {
  index: number
  delta: {
    role?: 'assistant'
    content?: string | null
    reasoning_content?: string | null
    tool_calls?: ToolCallDelta[]
  }
  finish_reason: string | null
}

export interface CompletionChunk {
  model?: string
  choices: CompletionChoice[]
  [more: string]: unknown
}

export interface CompletionOptions {
  signal?: AbortSignal
  /** The language of the app, for answers to messages that are in none. */
  language?: 'en' | 'zh'
}

export interface LanguageModel {
  /** Resolves once the model has accepted the request; the chunks follow as they are written. */
  complete(
    request: CompletionRequest,
    options?: CompletionOptions,
  ): Promise<AsyncIterable<CompletionChunk>>
}

/** A refusal of the model, in the words and with the status of its provider. */
export class ModelError extends Error {
  constructor(
    message: string,
    readonly status: number,
    readonly code?: string,
  ) {
    super(message)
  }
}
