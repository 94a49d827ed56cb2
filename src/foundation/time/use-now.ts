import { useCallback, useSyncExternalStore } from 'react'
import { Listeners } from '../state/listeners'

/** One clock for all who read the time with the same period; it stands while nobody does. */
class SharedClock {
  private now = Date.now()
  private timer: ReturnType<typeof setInterval> | undefined
  private readonly readers = new Listeners()

  constructor(private readonly periodMs: number) {}

  read(): number {
    const stoodStill = this.readers.count === 0 && Date.now() - this.now >= this.periodMs
    if (stoodStill) this.now = Date.now()
    return this.now
  }

  follow(onTick: () => void): () => void {
    const leave = this.readers.add(onTick)
    if (this.timer === undefined) {
      this.timer = setInterval(this.tick, this.periodMs)
      // The timers of a phone stand still while it sleeps.
      document.addEventListener('visibilitychange', this.tick)
    }
    return () => {
      leave()
      if (this.readers.count > 0) return
      clearInterval(this.timer)
      document.removeEventListener('visibilitychange', this.tick)
      this.timer = undefined
    }
  }

  private readonly tick = (): void => {
    this.now = Date.now()
    this.readers.notify()
  }
}

const clocks = new Map<number, SharedClock>()

function clockOf(periodMs: number): SharedClock {
  const clock = clocks.get(periodMs) ?? new SharedClock(periodMs)
  clocks.set(periodMs, clock)
  return clock
}

/** The current time in milliseconds, at most one period old. */
export function useNow(periodMs: number): number {
  const clock = clockOf(periodMs)
  const follow = useCallback((onTick: () => void) => clock.follow(onTick), [clock])
  return useSyncExternalStore(follow, () => clock.read())
}
