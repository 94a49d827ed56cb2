import type { CompletionDelta } from '@/engine/llm/completion-delta'
import { type MarkerStreamEvent, MarkerStreamParser } from '@/engine/markers/marker-stream-parser'
import type { MarkerCall } from '@/engine/markers/tool-markers'
import { stripThinking, THINKING_CLOSE, THINKING_OPEN } from '@/engine/reply/thinking-text'
import type { ChatMessage, ToolExecution } from '@/foundation/records/chat-records'
import type { RoundCalls } from '../local-tools/local-tools'
import { StreamedToolCalls } from './streamed-tool-calls'

/**
 * Reads one answer of the model as it streams, and tells what it adds to the reply. Each piece costs
 * the same however long the reply is: its text is never looked at before the answer's end.
 */
export class ReplyRound {
  readonly #markerCalls: MarkerCall[] = []
  readonly #toolCalls = new StreamedToolCalls()
  readonly #parser: MarkerStreamParser
  readonly #startsInThoughts: boolean
  readonly #finishedTools: ToolExecution[]
  #previews: ToolExecution[] = []
  #isThinking: boolean
  #gained = ''
  /** As the model sent it, without the tags around its thoughts. */
  rawText = ''

  constructor(
    { content, toolExecutions = [] }: Pick<ChatMessage, 'content' | 'toolExecutions'>,
    private readonly onDelta: (text: string, toolExecutions?: ToolExecution[]) => void,
  ) {
    this.#parser = new MarkerStreamParser(content)
    this.#startsInThoughts = this.#isThinking = this.#parser.isThinking
    this.#finishedTools = toolExecutions.filter((tool) => tool.status !== 'running')
  }

  readonly add = ({ reasoning, answer, toolCalls }: CompletionDelta): void => {
    this.rawText += reasoning + answer
    if (reasoning && (this.#isThinking || this.#parser.canBeginThinking)) {
      this.#take(this.#parser.push(this.#isThinking ? reasoning : THINKING_OPEN + reasoning))
      this.#isThinking = true
    }
    if (answer) {
      this.#take(this.#parser.push(this.#isThinking ? THINKING_CLOSE + answer : answer))
      this.#isThinking = false
    }
    if (toolCalls.length > 0) {
      for (const fragment of toolCalls) this.#toolCalls.add(fragment)
      this.#showPreviews()
    }
  }

  /** Gives out what was held back in case a marker had begun. */
  finish(): void {
    this.#take(this.#parser.flush())
  }

  /** What this answer asks for; of one that was cut off, only what is certainly whole. */
  calls(isTruncated: boolean): RoundCalls {
    return {
      nativeCalls: this.#toolCalls.inOrder(isTruncated),
      markerCalls: this.#markerCalls,
      answerText: stripThinking((this.#startsInThoughts ? THINKING_OPEN : '') + this.#gained),
    }
  }

  get referencedResultIds(): string[] {
    return this.#parser.referencedResultIds
  }

  #take(events: MarkerStreamEvent[]): void {
    for (const event of events) {
      if (event.type === 'canonical-text') {
        this.#gained += event.delta
        this.onDelta(event.delta)
      } else if (event.type === 'orbel-tool-marker') {
        this.#markerCalls.push({ name: event.name, arguments: event.arguments })
      }
    }
  }

  #showPreviews(): void {
    const previews = this.#toolCalls.previews()
    const isSame =
      this.#previews.length === previews.length &&
      previews.every(({ id, summary }, n) => {
        const shown = this.#previews[n]
        return shown?.id === id && shown.summary === summary
      })
    if (isSame) return
    this.#previews = previews
    this.onDelta('', [...this.#finishedTools, ...previews])
  }
}
