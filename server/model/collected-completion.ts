import { readCompletionDelta } from '@/engine/llm/completion-delta'
import {
  mergeToolCallChunks,
  type StreamedToolCall,
  toolChunksToOpenAiCalls,
} from '@/engine/turn/tool-call-chunks'
import type { CompletionChunk } from './completion'

/** The whole answer at once, for callers that don't stream. */
export async function collectCompletion(chunks: AsyncIterable<CompletionChunk>) {
  const calls: StreamedToolCall[] = []
  let content = ''
  let finish_reason: string | null = null
  let model: string | undefined
  for await (const chunk of chunks) {
    const delta = readCompletionDelta(chunk)
    model ??= chunk.model
    content += delta?.answer ?? ''
    for (const fragment of delta?.toolCalls ?? []) mergeToolCallChunks(calls, fragment)
    finish_reason = chunk.choices[0]?.finish_reason ?? finish_reason
  }
  const tool_calls = toolChunksToOpenAiCalls(calls)
  const message = { role: 'assistant', content, ...(tool_calls.length > 0 && { tool_calls }) }
  return {
    object: 'chat.completion',
    model,
    choices: [{ index: 0, message, finish_reason }] as const,
  }
}
