import type { ChatStreamEvent } from '@/foundation/records/chat-records'

type Delta = Extract<ChatStreamEvent, { type: 'delta' }>

/** Every other frame: nobody reads in finer steps, and each costs the phone a layout of the chat. */
const STEP_MS = 30

/** Gathers streamed text, so that the screen changes in even steps however fast it comes. */
export class TextQueue {
  #waiting: Delta[] = []
  #step: ReturnType<typeof setTimeout> | undefined
  #shownAt = 0

  constructor(private readonly apply: (delta: Delta) => void) {}

  readonly add = (delta: Delta): void => {
    const last = this.#waiting.at(-1)
    if (last?.messageId === delta.messageId && last.sessionId === delta.sessionId) {
      last.delta += delta.delta
      last.toolExecutions = delta.toolExecutions ?? last.toolExecutions
    } else {
      this.#waiting.push({ ...delta })
    }
    this.#step ??= setTimeout(this.flush, this.#shownAt + STEP_MS - performance.now())
  }

  readonly flush = (): void => {
    clearTimeout(this.#step)
    this.#step = undefined
    this.#shownAt = performance.now()
    const waiting = this.#waiting
    this.#waiting = []
    for (const delta of waiting) this.apply(delta)
  }

  /** The chat's text has reached the screen in another way. */
  readonly drop = (sessionId: string): void => {
    this.#waiting = this.#waiting.filter((delta) => delta.sessionId !== sessionId)
  }

  close(): void {
    clearTimeout(this.#step)
    this.#waiting = []
  }
}
