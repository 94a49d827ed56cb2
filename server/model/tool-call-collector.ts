import type { ToolCall, ToolCallDelta } from './completion'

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
