import type { ChatStreamEvent } from '@/foundation/records/chat-records'

type Delta = Extract<ChatStreamEvent, { type: 'delta' }>

/** Gathers streamed text, so that the screen changes once per frame however fast it comes. */
export class TextQueue {
  #waiting: Delta[] = []
  #frame = 0

  constructor(private readonly apply: (delta: Delta) => void) {}

  readonly add = (delta: Delta): void => {
    const last = this.#waiting.at(-1)
    if (last?.messageId === delta.messageId && last.sessionId === delta.sessionId) {
      last.delta += delta.delta
      last.toolExecutions = delta.toolExecutions ?? last.toolExecutions
    } else {
      this.#waiting.push({ ...delta })
    }
    this.#frame ||= requestAnimationFrame(this.flush)
  }

  readonly flush = (): void => {
    cancelAnimationFrame(this.#frame)
    this.#frame = 0
    const waiting = this.#waiting
    this.#waiting = []
    for (const delta of waiting) this.apply(delta)
  }

  /** The chat's text has reached the screen in another way. */
  readonly drop = (sessionId: string): void => {
    this.#waiting = this.#waiting.filter((delta) => delta.sessionId !== sessionId)
  }

  close(): void {
    cancelAnimationFrame(this.#frame)
    this.#waiting = []
  }
}
