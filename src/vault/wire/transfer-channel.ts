import type { VaultFileSystem } from '../files/vault-file-system'
import type { SyncConnection } from './connection'
import type { SyncHost } from './host'
import type { TransferTicket } from './messages'

/** What a transfer works with. */
export interface TransferSide {
  host: SyncHost
  connection: SyncConnection
  vaultFS: VaultFileSystem
  /** Fires when the account leaves: nothing may be read, written or sent any more. */
  signal: AbortSignal
}

/** One file on its way, and where on the device its bytes are. */
export interface FileTransferOrder {
  url: string
  path: string
  versionId: string
  /** The snapshot to send, or the file to fill. */
  filePath: string
  size?: number
  ticket: TransferTicket
}

/** How contents travel: as plain files, or encrypted through a socket. */
export interface TransferChannel {
  dataProtocol: 'http' | 'ws'
  upload(side: TransferSide, order: FileTransferOrder): Promise<void>
  download(side: TransferSide, order: FileTransferOrder): Promise<void>
}
