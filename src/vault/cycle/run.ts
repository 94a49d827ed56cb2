import type { takeTurns } from '@/foundation/async/take-turns'
import type { VaultFileSystem } from '../files/vault-file-system'
import type { WriteLock } from '../files/write-lock'
import type { SyncMetadataStore } from '../records/metadata-store'
import type { SyncStatusBoard } from '../status/board'
import type { SyncOp } from '../wire/messages'
import type { AnySyncReply } from '../wire/replies'
import type { TransferChannel, TransferSide } from '../wire/transfer-channel'

/** What one cycle, or one restore, works with from its first step to its last. */
export interface SyncRun extends TransferSide {
  channel: TransferChannel
  lock: WriteLock
  metadata: SyncMetadataStore
  board: SyncStatusBoard
  maxFileBytes: number
  /**
   * Sends one request. All answers are from one run of the server: its next one may have been given
   * an older state, which what is known here no longer fits.
   */
  ask(op: SyncOp, fields: Record<string, unknown>, bringUpTo?: number): Promise<AnySyncReply>
  /** Where a content of this size lies while it is on its way: among the notes, or in memory. */
  stagingFor(size: number | undefined): VaultFileSystem
  /** Lets a few downloads at a time use the line. */
  inTurn: ReturnType<typeof takeTurns>
  /** Throws while the user wants no transfers over the connection there is. */
  ensureCellularTransferAllowed(): Promise<void>
}
