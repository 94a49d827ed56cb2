import type { CompletionDelta } from '@/engine/llm/completion-delta'
import { type MarkerStreamEvent, MarkerStreamParser } from '@/engine/markers/marker-stream-parser'
import type { MarkerCall } from '@/engine/markers/tool-markers'
import { isThinkingBlockOpen, THINKING_CLOSE, THINKING_OPEN } from '@/engine/reply/thinking-text'
import type { ChatMessage, ToolExecution } from '@/foundation/records/chat-records'
import type { RoundCalls } from '../local-tools/local-tools'
import { StreamedToolCalls } from './streamed-tool-calls'

/**
 * Writes one answer of the model into the reply as it streams. Each piece costs the same however
 * long the reply is: its text is only ever added to, and never looked at before the answer's end.
 */
export class ReplyRound {
  readonly #markerCalls: MarkerCall[] = []
  readonly #toolCalls = new StreamedToolCalls()
  readonly #parser = new MarkerStreamParser()
  readonly #lengthBefore: number
  #isThinking: boolean

  constructor(
    private readonly reply: ChatMessage,
    private readonly onDelta: (text: string, toolExecutions?: ToolExecution[]) => void,
  ) {
    this.#lengthBefore = reply.content.length
    this.#isThinking = isThinkingBlockOpen(reply.content)
  }

  readonly add = ({ reasoning, answer, toolCalls }: CompletionDelta): void => {
    if (reasoning) {
      this.#applyCanonicalHarnessDelta(
        this.#isThinking ? reasoning : THINKING_OPEN + reasoning,
        reasoning,
      )
      this.#isThinking = true
    }
    if (answer) {
      this.#applyCanonicalHarnessDelta(this.#isThinking ? THINKING_CLOSE + answer : answer, answer)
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

  /** What this answer asks for. */
  calls(): RoundCalls {
    return {
      nativeCalls: this.#toolCalls.inOrder(),
      markerCalls: this.#markerCalls,
      gainedText: this.reply.content.slice(this.#lengthBefore),
    }
  }

  get referencedResultIds(): string[] {
    return this.#parser.referencedResultIds
  }

  #applyCanonicalHarnessDelta(piece: string, rawPiece: string): void {
    this.reply.rawContent = (this.reply.rawContent ?? '') + rawPiece
    this.#take(this.#parser.push(piece))
  }

  #take(events: MarkerStreamEvent[]): void {
    for (const event of events) {
      if (event.type === 'canonical-text') {
        this.reply.content += event.delta
        this.onDelta(event.delta)
      } else if (event.type === 'orbel-tool-marker') {
        this.#markerCalls.push({ name: event.name, arguments: event.arguments })
      }
    }
  }

  #showPreviews(): void {
    const shown = this.reply.toolExecutions ?? []
    const previews = this.#toolCalls.previews()
    const running = shown.filter((tool) => tool.status === 'running')
    const isSame =
      running.length === previews.length &&
      previews.every(
        ({ id, summary }, n) => running[n]?.id === id && running[n].summary === summary,
      )
    if (isSame) return
    this.reply.toolExecutions = [...finishedTools(this.reply), ...previews]
    this.onDelta('', this.reply.toolExecutions)
  }
}

export function finishedTools({ toolExecutions = [] }: ChatMessage): ToolExecution[] {
  return toolExecutions.filter((tool) => tool.status !== 'running')
}
