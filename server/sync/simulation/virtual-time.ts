interface Event {
  at: number
  order: number
  happen: () => void
}

const START = Date.UTC(2026, 0, 1)

/**
 * The only clock of a simulation. Whatever takes time is an event, and the next one happens only
 * when all that followed from the last has come to rest: so the order never depends on the machine.
 */
export class VirtualTime {
  private current = START
  private order = 0
  private readonly events: Event[] = []

  readonly now = (): number => this.current

  /** Returns a function that calls it off. */
  after(delayMs: number, happen: () => void): () => void {
    this.order += 1
    const event = { at: this.current + Math.max(0, delayMs), order: this.order, happen }
    this.insert(event)
    return () => {
      event.happen = () => undefined
    }
  }

  async run(durationMs: number): Promise<void> {
    const end = this.current + durationMs
    await atRest()
    for (let next = this.events.at(-1); next && next.at <= end; next = this.events.at(-1)) {
      this.events.pop()
      // No two events share a time, as no two writes on a device do.
      this.current = Math.max(this.current + 0.001, next.at)
      next.happen()
      await atRest()
    }
    this.current = Math.max(this.current, end)
  }

  /** The next event comes last. */
  private insert(event: Event): void {
    let low = 0
    let high = this.events.length
    while (low < high) {
      const middle = (low + high) >>> 1
      const other = this.events[middle] as Event
      if (other.at > event.at || (other.at === event.at && other.order > event.order)) {
        low = middle + 1
      } else high = middle
    }
    this.events.splice(low, 0, event)
  }
}

/** All promises that can go on have gone on. */
const atRest = () => new Promise<void>((resolve) => setImmediate(resolve))
