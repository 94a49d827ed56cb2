import type { TurnLatency } from './turn-host'

/** Measures where the time of a turn goes. */
export class TurnClock {
  readonly #startedAt = Date.now()
  #requestedAt: Date | undefined
  #firstTokenAt: Date | undefined
  #rounds = 0
  #tools = 0
  #toolMs = 0

  markRequest(): void {
    this.#rounds++
    this.#requestedAt ??= new Date()
  }

  markToken(): void {
    this.#firstTokenAt ??= new Date()
  }

  addTool(durationMs: number): void {
    this.#tools++
    this.#toolMs += durationMs
  }

  latency(): TurnLatency {
    const [requested, first] = [this.#requestedAt, this.#firstTokenAt]
    return {
      llmRequestStartedAt: requested?.toISOString(),
      firstTokenAt: first?.toISOString(),
      llmTtftMs: requested && first && Math.max(0, first.getTime() - requested.getTime()),
      llmRoundCount: this.#rounds,
      toolCount: this.#tools,
      toolMsSum: this.#toolMs,
      engineMs: Date.now() - this.#startedAt,
    }
  }
}
