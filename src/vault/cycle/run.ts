import type { WriteLock } from '../files/write-lock'
import type { SyncMetadataStore } from '../records/metadata-store'
import type { SyncStatusBoard } from '../status/board'
import type { TransferChannel, TransferSide } from '../wire/transfer-channel'

/** What one cycle, or one restore, works with from its first step to its last. */
export interface SyncRun extends TransferSide {
  channel: TransferChannel
  lock: WriteLock
  metadata: SyncMetadataStore
  board: SyncStatusBoard
  maxFileBytes: number
  /** Throws while the user wants no transfers over the connection there is. */
  ensureCellularTransferAllowed(): Promise<void>
}
