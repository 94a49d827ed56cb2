import type { TurnLatency } from './turn-host'

/** Measures where the time of a turn goes. */
export class TurnClock {
  private readonly startedAt = Date.now()
  private requestedAt: Date | undefined
  private firstTokenAt: Date | undefined
  private rounds = 0
  private tools = 0
  private toolMs = 0

  markRequest(): void {
    this.rounds++
    this.requestedAt ??= new Date()
  }

  markToken(): void {
    this.firstTokenAt ??= new Date()
  }

  addTool(durationMs: number): void {
    this.tools++
    this.toolMs += durationMs
  }

  latency(): TurnLatency {
    const [requested, first] = [this.requestedAt, this.firstTokenAt]
    return {
      llmRequestStartedAt: requested?.toISOString(),
      firstTokenAt: first?.toISOString(),
      llmTtftMs: requested && first && Math.max(0, first.getTime() - requested.getTime()),
      llmRoundCount: this.rounds,
      toolCount: this.tools,
      toolMsSum: this.toolMs,
      engineMs: Date.now() - this.startedAt,
    }
  }
}
