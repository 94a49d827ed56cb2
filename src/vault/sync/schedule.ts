import type { CancelTimer, Clock } from '../clock'
import { SYNC_ACTIVE_INTERVAL_MS, SYNC_IDLE_INTERVAL_MS } from '../cycle/rules/cursor-rules'

const EDIT_DEBOUNCE_MS = 2_000
const MANUAL_SPACING_MS = 1_000

interface Plan {
  /** The user looks at some of the notes: cycles follow one another quickly. */
  isActive(): boolean
  /** A start while a cycle runs is for the receiver to judge. */
  startCycle(): void
}

/** Decides when a cycle begins. */
export class SyncSchedule {
  private cancelPeriod: CancelTimer | undefined
  private cancelEdit: CancelTimer | undefined
  private cancelManual: CancelTimer | undefined
  private lastManualAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly clock: Clock,
    private readonly plan: Plan,
  ) {}

  /** Begins the period anew. */
  restart(): void {
    this.cancelPeriod?.()
    const period = this.plan.isActive() ? SYNC_ACTIVE_INTERVAL_MS : SYNC_IDLE_INTERVAL_MS
    this.cancelPeriod = this.clock.schedule(() => {
      this.restart()
      this.plan.startCycle()
    }, period)
  }

  /** One cycle follows a burst of edits. */
  afterEdit(): void {
    this.cancelEdit?.()
    this.restart()
    this.cancelEdit = this.clock.schedule(() => {
      this.cancelEdit = undefined
      this.plan.startCycle()
    }, EDIT_DEBOUNCE_MS)
  }

  forgetEdits(): void {
    this.cancelEdit?.()
    this.cancelEdit = undefined
  }

  /** At once, unless the user has asked for one a moment ago. */
  now(): void {
    const waitMs = this.lastManualAt + MANUAL_SPACING_MS - this.clock.now()
    if (waitMs > 0) {
      // A clock that was set back would have the user wait for hours.
      const spacingMs = Math.min(waitMs, MANUAL_SPACING_MS)
      this.cancelManual ??= this.clock.schedule(() => this.startManually(), spacingMs)
      return
    }
    this.forgetEdits()
    this.restart()
    this.startManually()
  }

  stop(): void {
    this.cancelPeriod?.()
    this.cancelPeriod = undefined
    this.forgetEdits()
    this.cancelManual?.()
    this.cancelManual = undefined
  }

  private startManually(): void {
    this.cancelManual?.()
    this.cancelManual = undefined
    this.lastManualAt = this.clock.now()
    this.plan.startCycle()
  }
}
