import { type Clock, systemClock } from './clock'

const REST_FOR_EACH_MS = 4
const LONGEST_REST_MS = 10_000

/**
 * Rests between writes, the longer the last one took: a large file that changes all the time must
 * leave the page, and the phone's battery, to other things.
 */
export class WritePace {
  private endedAt = 0
  private fairRestMs = 0
  private endRest = () => {}
  private hurried = 0
  private isComplete = false

  constructor(
    private readonly shortestRestMs = 0,
    private readonly clock: Clock = systemClock,
  ) {}

  async write<Result>(work: () => Promise<Result>): Promise<Result> {
    await this.rest()
    this.isComplete = false
    const startedAt = this.clock.now()
    try {
      return await work()
    } finally {
      this.endedAt = this.clock.now()
      this.fairRestMs = (this.endedAt - startedAt) * REST_FOR_EACH_MS
    }
  }

  /** Nothing rests until what is waited for has ended. */
  async hurry(end: Promise<unknown>): Promise<void> {
    this.hurried += 1
    this.endRest()
    await end.catch(() => undefined)
    this.hurried -= 1
  }

  /** No more changes are to be expected that could share the next write: it only rests as is fair. */
  complete(): void {
    this.isComplete = true
    this.endRest()
  }

  private async rest(): Promise<void> {
    let isOver = false
    while (!isOver) {
      const ms = this.restMsLeft()
      if (ms <= 0) return
      isOver = await new Promise<boolean>((resolve) => {
        const cancelTimer = this.clock.schedule(() => resolve(true), ms)
        this.endRest = () => {
          cancelTimer()
          resolve(false)
        }
      })
    }
  }

  private restMsLeft(): number {
    if (this.hurried) return 0
    const shortestMs = this.isComplete ? 0 : this.shortestRestMs
    const restMs = Math.min(Math.max(this.fairRestMs, shortestMs), LONGEST_REST_MS)
    // The clock may have been set back since.
    return restMs - Math.max(0, this.clock.now() - this.endedAt)
  }
}
