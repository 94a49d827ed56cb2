import type { Clock } from '../clock'
import {
  PRIVATE_SYNC_RETRY_INTERVAL_MS,
  shouldSkipPrivateSyncRetry,
} from '../cycle/rules/cursor-rules'
import type { PrivateSyncFailure } from '../records/metadata-document'
import type { SyncMetadataStore } from '../records/metadata-store'
import { DEFAULT_VAULT_ID } from '../wire/messages'

/** Remembers, across starts too, that private sync fails: automatic cycles then wait. */
export class PrivateFailureRecord {
  constructor(
    private readonly metadata: SyncMetadataStore,
    private readonly clock: Pick<Clock, 'now'>,
  ) {}

  private get failure(): PrivateSyncFailure | undefined {
    return this.metadata.getPrivateFailure(DEFAULT_VAULT_ID)
  }

  holdsBack(manual: boolean): boolean {
    const now = this.clock.now()
    return shouldSkipPrivateSyncRetry(this.failure, now, PRIVATE_SYNC_RETRY_INTERVAL_MS, { manual })
  }

  recordAttempt(): void {
    if (this.failure) this.recordFailure()
  }

  recordFailure(): void {
    const now = this.clock.now()
    const failedAt = this.failure?.failedAt ?? now
    this.metadata.setPrivateFailure(DEFAULT_VAULT_ID, { failedAt, lastAttemptAt: now })
  }

  clear(): void {
    if (this.failure) this.metadata.setPrivateFailure(DEFAULT_VAULT_ID, undefined)
  }
}
