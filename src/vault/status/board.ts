import { Listeners, type Unsubscribe } from '@/foundation/state/listeners'
import type { Clock } from '../clock'
import { type ActivityReporter, createActivityReporter } from './activity-reporter'
import {
  conflictReasonOf,
  isSamePolicy,
  policyAllowsWrites,
  pushSyncConflict,
  type SyncPolicy,
  type SyncStats,
  type SyncStatus,
} from './facts'

type StatusFields = Omit<SyncStatus, 'stats'>

const INITIAL: StatusFields = { mode: 'none', state: 'idle', conflicts: [] }

/** What the screens see of the sync. */
export class SyncStatusBoard {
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
      syncFrequencyDesc: 'Every 60 s, every 5 s while a note is open, and after each edit',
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
    this.status = { ...this.status, ...changes }
    this.listeners.notifyEach(this.getStatus(), (error) => {
      console.warn('[sync] status listener failed:', error)
    })
  }

  /** The next account has its own conflicts and errors. */
  reset(): void {
    this.status = INITIAL
    this.updateStatus({})
  }

  applySyncPolicy(policy: SyncPolicy): void {
    this.policyBlockedAt = policy.level === 'blocked' ? this.clock.now() : undefined
    if (isSamePolicy(policy, this.status.policy)) return
    this.updateStatus({ policy: policy.level === 'ok' ? undefined : policy })
  }

  allowsWrites(): boolean {
    return policyAllowsWrites(this.status.policy)
  }

  /** Milliseconds since the server last said that this version may not sync at all. */
  blockedForMs(): number | undefined {
    const since = this.policyBlockedAt
    return this.status.policy?.level === 'blocked' && since !== undefined
      ? this.clock.now() - since
      : undefined
  }

  noteConflict(path: string, conflictPath: string, reason: unknown): void {
    const conflict = { path, conflictPath, reason: conflictReasonOf(reason), at: this.clock.now() }
    this.updateStatus({ conflicts: pushSyncConflict(this.status.conflicts, conflict) })
  }
}
