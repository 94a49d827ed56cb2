import { type Clock, systemClock } from './clock'

const REST_FOR_EACH_MS = 4
const LONGEST_REST_MS = 10_000

/**
 * Rests between writes, the longer the last one took: a large file that changes all the time must
 * leave the page, and the phone's battery, to other things.
 */
export class WritePace {
  private endedAt = 0
  private restMs = 0
  private endRest = () => {}
  private hurried = 0

  constructor(
    private readonly shortestRestMs = 0,
    private readonly clock: Clock = systemClock,
  ) {}

  async write<Result>(work: () => Promise<Result>): Promise<Result> {
    await this.rest()
    const startedAt = this.clock.now()
    try {
      return await work()
    } finally {
      this.endedAt = this.clock.now()
      const fairRestMs = (this.endedAt - startedAt) * REST_FOR_EACH_MS
      this.restMs = Math.min(Math.max(fairRestMs, this.shortestRestMs), LONGEST_REST_MS)
    }
  }

  /** Nothing rests until what is waited for has ended. */
  async hurry(end: Promise<unknown>): Promise<void> {
    this.hurried += 1
    this.endRest()
    await end.catch(() => undefined)
    this.hurried -= 1
  }

  private async rest(): Promise<void> {
    // The clock may have been set back since.
    const restedMs = Math.max(0, this.clock.now() - this.endedAt)
    const ms = this.restMs - restedMs
    if (this.hurried || ms <= 0) return
    await new Promise<void>((resolve) => {
      const cancelTimer = this.clock.schedule(resolve, ms)
      this.endRest = () => {
        cancelTimer()
        resolve()
      }
    })
  }
}
