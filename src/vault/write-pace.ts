const REST_FOR_EACH_MS = 4
const LONGEST_REST_MS = 10_000

/**
 * Rests between writes, the longer the last one took: a large file that changes all the time must
 * leave the page, and the phone's battery, to other things.
 */
export class WritePace {
  private restUntil = 0
  private endRest = () => {}
  private hurried = 0

  async write<Result>(work: () => Promise<Result>): Promise<Result> {
    await this.rest()
    const start = performance.now()
    try {
      return await work()
    } finally {
      const end = performance.now()
      this.restUntil = end + Math.min((end - start) * REST_FOR_EACH_MS, LONGEST_REST_MS)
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
    const ms = this.restUntil - performance.now()
    if (this.hurried || ms <= 0) return
    await new Promise<void>((resolve) => {
      const timer = setTimeout(resolve, ms)
      this.endRest = () => {
        clearTimeout(timer)
        resolve()
      }
    })
  }
}
