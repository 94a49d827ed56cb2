/** A piece of a tool call, as models stream it. */
export interface ToolCallFragment {
  index: number
  id?: string
  name?: string
  arguments?: string
  /** `arguments` is the whole text so far, not its continuation. */
  argumentsSnapshot?: boolean
}

/** The calls of a round, by their index. */
export type ToolCallChunks = Map<number, { id: string; name: string; arguments: string }>

/** A call in the form of the chat-completions interface. */
export interface ModelToolCall {
  id: string
  type: 'function'
  function: { name: string; arguments: string }
}

export function mergeToolCallChunks(chunks: ToolCallChunks, fragment: ToolCallFragment): void {
  const known = chunks.get(fragment.index) ?? { id: '', name: '', arguments: '' }
  const earlier = fragment.argumentsSnapshot ? '' : known.arguments
  chunks.set(fragment.index, {
    id: fragment.id || known.id,
    name: fragment.name || known.name,
    arguments: fragment.arguments === undefined ? known.arguments : earlier + fragment.arguments,
  })
}

/** The complete calls, in order. */
export function toolChunksToOpenAiCalls(chunks: ToolCallChunks): ModelToolCall[] {
  return [...chunks.entries()]
    .sort(([a], [b]) => a - b)
    .filter(([, call]) => call.id && call.name)
    .map(([, call]) => ({
      id: call.id,
      type: 'function',
      function: { name: call.name, arguments: call.arguments || '{}' },
    }))
}
