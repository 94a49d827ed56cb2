const FREE_ATTEMPTS = 5
const LONGEST_PAUSE_MS = 60_000
const FORGOTTEN_AFTER_MS = 15 * 60_000
const MAX_NAMES = 1000

interface Attempts {
  count: number
  pausedUntil: number
}

/** Makes whoever tries passwords wait, longer each time; for names without an account too. */
export class PasswordPauses {
  private readonly names = new Map<string, Attempts>()

  constructor(private readonly now: () => number = Date.now) {}

  /** Counts an attempt, also one that others run beside. Returns how long the name has to wait first. */
  begin(name: string): number {
    const key = name.toLowerCase()
    const known = this.names.get(key)
    const waitMs = (known?.pausedUntil ?? 0) - this.now()
    if (waitMs > 0) return waitMs
    const count = known && -waitMs < FORGOTTEN_AFTER_MS ? known.count : 0
    const pauseMs = count < FREE_ATTEMPTS ? 0 : 1000 * 2 ** (count - FREE_ATTEMPTS)
    this.names.delete(key)
    this.names.set(key, {
      count: count + 1,
      pausedUntil: this.now() + Math.min(pauseMs, LONGEST_PAUSE_MS),
    })
    // Whoever invents names must not fill the memory.
    const [oldest] = this.names.keys()
    if (this.names.size > MAX_NAMES && oldest !== undefined) this.names.delete(oldest)
    return 0
  }

  forget(name: string): void {
    this.names.delete(name.toLowerCase())
  }
}
