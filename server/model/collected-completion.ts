import type { CompletionChunk } from './completion'
import { ToolCallCollector } from './tool-call-collector'

/** The whole answer at once, for callers that don't stream. */
export async function collectCompletion(chunks: AsyncIterable<CompletionChunk>) {
  const calls = new ToolCallCollector()
  let content = ''
  let finish_reason: string | null = null
  let model: string | undefined
  for await (const chunk of chunks) {
    const [choice] = chunk.choices
    model ??= chunk.model
    content += choice?.delta.content ?? ''
    for (const piece of choice?.delta.tool_calls ?? []) calls.add(piece)
    finish_reason = choice?.finish_reason ?? finish_reason
  }
  const tool_calls = calls.inOrder()
  const message = { role: 'assistant', content, ...(tool_calls.length > 0 && { tool_calls }) }
  return {
    object: 'chat.completion',
    model,
    choices: [{ index: 0, message, finish_reason }] as const,
  }
}
