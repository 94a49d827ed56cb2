import type { VaultFileSystem } from '../files/vault-file-system'
import type { SyncMetadataStore } from '../sync-records/sync-metadata-store'
import type { SyncStatusBoard } from '../sync-status/sync-status-board'
import type { SyncConnection } from '../sync-wire/sync-connection'
import type { TransferChannel } from '../sync-wire/transfer-channel'
import type { SyncHost } from './sync-host'
import type { WriteLock } from './write-lock'

/** What one cycle, or one restore, works with from its first step to its last. */
export interface SyncRun {
  host: SyncHost
  connection: SyncConnection
  channel: TransferChannel
  vaultFS: VaultFileSystem
  lock: WriteLock
  metadata: SyncMetadataStore
  board: SyncStatusBoard
  maxFileBytes: number
  /** Throws while the user wants no transfers over the connection there is. */
  ensureCellularTransferAllowed(): Promise<void>
  /** Fires when the account leaves: nothing may be read, written or sent any more. */
  signal: AbortSignal
}
