/** Stops a timer that has not fired yet. */
export type CancelTimer = () => void

/** The time, which a test lets pass as it likes. */
export interface Clock {
  now(): number
  schedule(callback: () => void, delayMs: number): CancelTimer
}

export const systemClock: Clock = {
  now: () => Date.now(),
  schedule(callback, delayMs) {
    const timer = setTimeout(callback, delayMs)
    return () => clearTimeout(timer)
  },
}
