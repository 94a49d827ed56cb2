import type { CompletionDelta } from '@/engine/llm/completion-delta'
import { type MarkerStreamEvent, MarkerStreamParser } from '@/engine/markers/marker-stream-parser'
import type { WrittenCall } from '@/engine/markers/tool-markers'
import { stripThinking, THINKING_CLOSE, THINKING_OPEN } from '@/engine/reply/thinking-text'
import {
  type ModelToolCall,
  mergeToolCallChunks,
  type StreamedToolCall,
  type ToolCallFragment,
  toolChunksToOpenAiCalls,
} from '@/engine/turn/tool-call-chunks'
import type { ChatMessage, ToolExecution } from '@/foundation/records/chat-records'
import { isRecord, parseJson } from '@/foundation/values/json-values'
import type { RoundCalls } from '../local-tools/local-tools'

/**
 * Reads one answer of the model as it streams, and tells what it adds to the reply. Each piece costs
 * the same however long the reply is: its text is never looked at before the answer's end.
 */
export class ReplyRound {
  private readonly markerCalls: WrittenCall[] = []
  private readonly toolCalls: StreamedToolCalls
  private readonly parser: MarkerStreamParser
  private readonly startsInThoughts: boolean
  private readonly finishedTools: ToolExecution[]
  private previews: ToolExecution[] = []
  private isThinking: boolean
  private gained = ''
  /** As the model sent it, without the tags around its thoughts. */
  rawText = ''

  constructor(
    { content, toolExecutions = [] }: Pick<ChatMessage, 'content' | 'toolExecutions'>,
    private readonly onDelta: (text: string, toolExecutions?: ToolExecution[]) => void,
  ) {
    this.parser = new MarkerStreamParser(content)
    this.startsInThoughts = this.isThinking = this.parser.isInsideThinking
    this.finishedTools = toolExecutions.filter((tool) => tool.status !== 'running')
    this.toolCalls = new StreamedToolCalls(new Set(this.finishedTools.map(({ id }) => id)))
  }

  readonly add = ({ reasoning, answer, toolCalls }: CompletionDelta): void => {
    this.rawText += reasoning + answer
    if (reasoning && (this.isThinking || this.parser.canBeginThinking)) {
      this.take(this.parser.push(this.isThinking ? reasoning : THINKING_OPEN + reasoning))
      this.isThinking = true
    }
    if (answer) {
      this.take(this.parser.push(this.isThinking ? THINKING_CLOSE + answer : answer))
      this.isThinking = false
    }
    if (toolCalls.length > 0) {
      // The words before a call are whole, and its file may take a minute.
      this.finish()
      for (const fragment of toolCalls) this.toolCalls.add(fragment)
      this.showPreviews()
    }
  }

  /** Gives out what was held back in case a marker had begun. */
  finish(): void {
    this.take(this.parser.flush())
  }

  /** What this answer asks for; of one that was cut off, only what is certainly whole. */
  calls(isTruncated: boolean): RoundCalls {
    return {
      nativeCalls: this.toolCalls.inOrder(isTruncated),
      markerCalls: this.markerCalls,
      answerText: stripThinking((this.startsInThoughts ? THINKING_OPEN : '') + this.gained),
    }
  }

  get referencedResultIds(): string[] {
    return this.parser.referencedResultIds
  }

  private take(events: MarkerStreamEvent[]): void {
    for (const event of events) {
      if (event.type === 'canonical-text') {
        this.gained += event.delta
        this.onDelta(event.delta)
      } else if (event.type === 'orbel-tool-marker') {
        const { marker, name, arguments: args } = event
        this.markerCalls.push({ marker, name, arguments: args })
      }
    }
  }

  private showPreviews(): void {
    const previews = this.toolCalls.previews()
    const isSame =
      this.previews.length === previews.length &&
      previews.every(({ id, summary }, n) => {
        const shown = this.previews[n]
        return shown?.id === id && shown.summary === summary
      })
    if (isSame) return
    this.previews = previews
    this.onDelta('', [...this.finishedTools, ...previews])
  }
}

/** Longer than anything that stands before a path's value, and than most paths. */
const SEARCH_OVERLAP = 300

/** What a call is about, looked for as its arguments arrive. */
interface FoundPath {
  path?: string
  /** The end of the arguments, where a path may have begun. */
  lastPart: string
}

/** The tool calls of one answer while they stream, perhaps with whole files in their arguments. */
class StreamedToolCalls {
  private readonly calls: StreamedToolCall[] = []
  private readonly paths = new Map<StreamedToolCall, FoundPath>()

  constructor(private readonly usedIds: ReadonlySet<string>) {}

  add(fragment: ToolCallFragment): void {
    const call = mergeToolCallChunks(this.calls, fragment, this.usedIds)
    const found = this.paths.get(call) ?? { lastPart: '' }
    if (found.path === undefined) {
      const searched = found.lastPart + (fragment.arguments ?? '')
      found.path = /"path"\s*:\s*"([^"]*)"/.exec(searched)?.[1]
      found.lastPart = searched.slice(-SEARCH_OVERLAP)
    }
    this.paths.set(call, found)
  }

  /** Calls may have lost their end when the answer was cut off. */
  inOrder(isTruncated: boolean): ModelToolCall[] {
    const isWhole = (call: StreamedToolCall) => isRecord(parseJson(call.arguments))
    return toolChunksToOpenAiCalls(isTruncated ? this.calls.filter(isWhole) : this.calls)
  }

  /** How the chat shows the calls until they have run. */
  previews(): ToolExecution[] {
    const inOrder = this.calls.toSorted((a, b) => a.index - b.index)
    return inOrder.map((call) => ({
      id: `live-${call.name}`,
      toolName: call.name || 'tool',
      status: 'running',
      preparing: true,
      summary: describeRunningCall(call, this.paths.get(call)?.path),
    }))
  }
}

function describeRunningCall(
  { name, arguments: { length } }: StreamedToolCall,
  path?: string,
): string {
  const isWriting = /write|create|edit/.test(name)
  const size = length <= 1024 ? `${length} chars` : `${(length / 1024).toFixed(1)} KB`
  if (path) return `${isWriting ? 'Writing' : 'Reading'} ${path}… (${size})`
  return isWriting ? `Generating file… (${size})` : `Executing ${name}…`
}
