import type { ToolCallFragment } from '@/engine/turn/tool-call-chunks'
import type { ToolExecution } from '@/foundation/records/chat-records'
import type { NativeToolCall } from '../local-turn/turn-records'

/** Longer than anything that stands before a path's value, and than most paths. */
const SEARCH_OVERLAP = 300

interface StreamedCall extends NativeToolCall {
  /** The file that the call is about, as soon as the arguments name it. */
  path?: string
  /** The end of the arguments, where a path may have begun. */
  lastPart: string
}

/** The tool calls of one answer while they stream, perhaps with whole files in their arguments. */
export class StreamedToolCalls {
  readonly #calls = new Map<number, StreamedCall>()

  add({ index, id, name = '', arguments: text = '' }: ToolCallFragment): void {
    const call = this.#calls.get(index) ?? {
      id: crypto.randomUUID(),
      name: '',
      arguments: '',
      lastPart: '',
    }
    if (id) call.id = id
    call.name += name
    call.arguments += text
    if (call.path === undefined) {
      const searched = call.lastPart + text
      call.path = /"path"\s*:\s*"([^"]*)"/.exec(searched)?.[1]
      call.lastPart = searched.slice(-SEARCH_OVERLAP)
    }
    this.#calls.set(index, call)
  }

  inOrder(): NativeToolCall[] {
    return this.#sorted().map(({ id, name, arguments: text }) => ({ id, name, arguments: text }))
  }

  /** How the chat shows the calls until they have run. */
  previews(): ToolExecution[] {
    return this.#sorted().map((call) => ({
      id: `live-${call.name}`,
      toolName: call.name || 'tool',
      status: 'running',
      summary: describeRunningCall(call),
    }))
  }

  #sorted(): StreamedCall[] {
    return [...this.#calls].sort(([a], [b]) => a - b).map(([, call]) => call)
  }
}

function describeRunningCall({ name, path, arguments: { length } }: StreamedCall): string {
  const isWriting = /write|create/.test(name)
  const size = length <= 1024 ? `${length} chars` : `${(length / 1024).toFixed(1)} KB`
  if (path) return `${isWriting ? 'Writing' : 'Reading'} ${path}… (${size})`
  return isWriting ? `Generating file… (${size})` : `Executing ${name}…`
}
