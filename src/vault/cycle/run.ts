import type { VaultFileSystem } from '../files/vault-file-system'
import type { WriteLock } from '../files/write-lock'
import type { SyncMetadataStore } from '../records/metadata-store'
import type { SyncStatusBoard } from '../status/board'
import type { SyncConnection } from '../wire/connection'
import type { SyncHost } from '../wire/host'
import type { TransferChannel } from '../wire/transfer-channel'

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
