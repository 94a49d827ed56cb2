import type { CancelTimer, Clock } from '../clock'
import type { SyncActivity } from './facts'

const THROTTLE_MS = 250

export interface ActivityReporter {
  /** `force` tells it at once, such as the first file of a phase. */
  report(activity: SyncActivity, force?: boolean): void
  clear(): void
}

/** Tells what the sync is doing, a few times a second at most and always the latest. */
export function createActivityReporter(
  deliver: (activity: SyncActivity | undefined) => void,
  { now, schedule }: Clock,
): ActivityReporter {
  let pending: SyncActivity | undefined
  let deliveredAt = Number.NEGATIVE_INFINITY
  let cancelTimer: CancelTimer | undefined

  function stopTimer() {
    cancelTimer?.()
    cancelTimer = undefined
  }

  function deliverPending() {
    stopTimer()
    deliveredAt = now()
    deliver(pending)
  }

  return {
    report(activity, force = false) {
      pending = activity
      const waitMs = deliveredAt + THROTTLE_MS - now()
      if (force || waitMs <= 0) deliverPending()
      else cancelTimer ??= schedule(deliverPending, waitMs)
    },
    clear() {
      stopTimer()
      pending = undefined
      deliver(undefined)
    },
  }
}
