import type { CompletionChunk, ToolCall, ToolCallDelta } from './completion'

/** Joins the pieces of tool calls, which come interleaved. */
export class ToolCallCollector {
  private readonly calls = new Map<number, ToolCall>()

  add({ index, id, function: piece }: ToolCallDelta): ToolCall {
    const call = this.calls.get(index) ?? {
      id: id ?? `call_${index}`,
      type: 'function',
      function: { name: '', arguments: '' },
    }
    if (id) call.id = id
    if (piece?.name) call.function.name = piece.name
    call.function.arguments += piece?.arguments ?? ''
    this.calls.set(index, call)
    return call
  }

  inOrder(): ToolCall[] {
    return [...this.calls].sort(([a], [b]) => a - b).map(([, call]) => call)
  }
}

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
