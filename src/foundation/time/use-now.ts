import { useCallback, useSyncExternalStore } from 'react'

/** One clock for all who read the time with the same period; it stands while nobody does. */
class SharedClock {
  private now = Date.now()
  private timer: ReturnType<typeof setInterval> | undefined
  private readonly readers = new Set<() => void>()

  constructor(private readonly periodMs: number) {}

  read(): number {
    const stoodStill = this.readers.size === 0 && Date.now() - this.now >= this.periodMs
    if (stoodStill) this.now = Date.now()
    return this.now
  }

  follow(onTick: () => void): () => void {
    this.readers.add(onTick)
    this.timer ??= setInterval(() => this.tick(), this.periodMs)
    return () => {
      this.readers.delete(onTick)
      if (this.readers.size > 0) return
      clearInterval(this.timer)
      this.timer = undefined
    }
  }

  private tick(): void {
    this.now = Date.now()
    for (const reader of this.readers) reader()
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
