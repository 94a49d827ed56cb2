import {
  type ModelToolCall,
  mergeToolCallChunks,
  type StreamedToolCall,
  type ToolCallFragment,
  toolChunksToOpenAiCalls,
} from '@/engine/turn/tool-call-chunks'
import type { ToolExecution } from '@/foundation/records/chat-records'
import { isRecord, parseJson } from '@/foundation/values/json-values'

/** Longer than anything that stands before a path's value, and than most paths. */
const SEARCH_OVERLAP = 300

/** What a call is about, looked for as its arguments arrive. */
interface FoundPath {
  path?: string
  /** The end of the arguments, where a path may have begun. */
  lastPart: string
}

/** The tool calls of one answer while they stream, perhaps with whole files in their arguments. */
export class StreamedToolCalls {
  readonly #calls: StreamedToolCall[] = []
  readonly #paths = new Map<StreamedToolCall, FoundPath>()

  add(fragment: ToolCallFragment): void {
    const call = mergeToolCallChunks(this.#calls, fragment)
    const found = this.#paths.get(call) ?? { lastPart: '' }
    if (found.path === undefined) {
      const searched = found.lastPart + (fragment.arguments ?? '')
      found.path = /"path"\s*:\s*"([^"]*)"/.exec(searched)?.[1]
      found.lastPart = searched.slice(-SEARCH_OVERLAP)
    }
    this.#paths.set(call, found)
  }

  /** Calls may have lost their end when the answer was cut off. */
  inOrder(isTruncated: boolean): ModelToolCall[] {
    const isWhole = (call: StreamedToolCall) => isRecord(parseJson(call.arguments))
    return toolChunksToOpenAiCalls(isTruncated ? this.#calls.filter(isWhole) : this.#calls)
  }

  /** How the chat shows the calls until they have run. */
  previews(): ToolExecution[] {
    const inOrder = this.#calls.toSorted((a, b) => a.index - b.index)
    return inOrder.map((call) => ({
      id: `live-${call.name}`,
      toolName: call.name || 'tool',
      status: 'running',
      summary: describeRunningCall(call, this.#paths.get(call)?.path),
    }))
  }
}

function describeRunningCall(
  { name, arguments: { length } }: StreamedToolCall,
  path?: string,
): string {
  const isWriting = /write|create/.test(name)
  const size = length <= 1024 ? `${length} chars` : `${(length / 1024).toFixed(1)} KB`
  if (path) return `${isWriting ? 'Writing' : 'Reading'} ${path}… (${size})`
  return isWriting ? `Generating file… (${size})` : `Executing ${name}…`
}
