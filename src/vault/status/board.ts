/*
 * Keeps the current sync status in one object that is replaced on every change, and hands each new
 * state to the listeners. Policy, conflicts and activity all pass through updateStatus, while the
 * counters live in a separate object that is copied into each snapshot. Activity takes a detour
 * through a throttle, which holds back frequent reports and passes on the newest.
 */
import { Listeners, type Unsubscribe } from '@/foundation/state/listeners'
import type { CancelTimer, Clock } from '../clock'
import {
  conflictReasonOf,
  isSamePolicy,
  policyAllowsWrites,
  pushSyncConflict,
  type SyncActivity,
  type SyncPolicy,
  type SyncStats,
  type SyncStatus,
} from './facts'

type StatusFields = Omit<SyncStatus, 'stats'>

const INITIAL: StatusFields = { mode: 'none', state: 'idle', conflicts: [] }

/** What the screens see of the sync. */
export class SyncStatusBoard {
  /**
   * Counting here notifies nobody; listeners see the new numbers with the next status change.
   */
  readonly stats: SyncStats
  readonly activity: ActivityReporter
  private status = INITIAL
  private policyBlockedAt: number | undefined
  private readonly listeners = new Listeners<SyncStatus>()

  constructor(private readonly clock: Clock) {
    this.activity = createActivityReporter((activity) => this.updateStatus({ activity }), clock)
    this.stats = {
      bytesUploaded: 0,
      bytesDownloaded: 0,
      filesUploaded: 0,
      filesDownloaded: 0,
      filesDeletedLocal: 0,
      filesDeletedRemote: 0,
      totalSyncCycles: 0,
      syncFrequencyDesc: 'Every 60 s, every 5 s while a folder is open, and after each edit',
      sessionStartedAt: new Date(clock.now()).toISOString(),
    }
  }

  getStatus(): SyncStatus {
    return { ...this.status, stats: { ...this.stats } }
  }

  onStatusChanged(listener: (status: SyncStatus) => void): Unsubscribe {
    return this.listeners.add(listener)
  }

  updateStatus(changes: Partial<StatusFields>): void {
    // A key given as undefined overwrites the old value, which is how activity and policy are
    // cleared.
    this.status = { ...this.status, ...changes }
    this.listeners.notifyEach(this.getStatus(), (error) => {
      console.warn('[sync] status listener failed:', error)
    })
  }

  /** The next account has its own conflicts and errors. */
  reset(): void {
    // INITIAL can be shared because updates build a new object. The stats are not reset.
    this.status = INITIAL
    this.updateStatus({})
  }

  applySyncPolicy(policy: SyncPolicy): void {
    // Set before the early return, so a repeated block restarts the time: blocked at 1000 and
    // again at 61000, blockedForMs gives 1000 at 62000.
    this.policyBlockedAt = policy.level === 'blocked' ? this.clock.now() : undefined
    if (isSamePolicy(policy, this.status.policy)) return
    this.updateStatus({ policy: policy.level === 'ok' ? undefined : policy })
  }

  allowsWrites(): boolean {
    return policyAllowsWrites(this.status.policy)
  }

  /** Milliseconds since the server last said that this version may not sync at all. */
  blockedForMs(): number | undefined {
    // The level is checked too, since reset drops the policy but leaves this time standing.
    const since = this.policyBlockedAt
    return this.status.policy?.level === 'blocked' && since !== undefined
      ? this.clock.now() - since
      : undefined
  }

  noteConflict(path: string, conflictPath: string, reason: unknown): void {
    const conflict = { path, conflictPath, reason: conflictReasonOf(reason), at: this.clock.now() }
    // A newer conflict with the same conflictPath replaces the older one, and the list is cut to
    // five.
    this.updateStatus({ conflicts: pushSyncConflict(this.status.conflicts, conflict) })
  }
}

const THROTTLE_MS = 250

interface ActivityReporter {
  /** `force` tells it at once, such as the first file of a phase. */
  report(activity: SyncActivity, force?: boolean): void
  clear(): void
}

/** Tells what the sync is doing, a few times a second at most and always the latest. */
function createActivityReporter(
  deliver: (activity: SyncActivity | undefined) => void,
  { now, schedule }: Clock,
): ActivityReporter {
  let pending: SyncActivity | undefined
  // Makes the first report due at once.
  let deliveredAt = Number.NEGATIVE_INFINITY
  let cancelTimer: CancelTimer | undefined

  function stopTimer() {
    cancelTimer?.()
    // Must be emptied, or the ??= in report would never schedule again.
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
      // Delivered at 1000, a report at 1100 waits 150 ms; another at 1200 only replaces pending,
      // and the timer delivers that one at 1250.
      const waitMs = deliveredAt + THROTTLE_MS - now()
      if (force || waitMs <= 0) deliverPending()
      // The clock may have been set back since.
      else cancelTimer ??= schedule(deliverPending, Math.min(waitMs, THROTTLE_MS))
    },
    clear() {
      // Otherwise a timer still running would deliver once more after the clearing.
      stopTimer()
      pending = undefined
      deliver(undefined)
    },
  }
}
