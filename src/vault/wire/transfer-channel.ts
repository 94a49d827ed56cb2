import type { SyncRun } from '../cycle/run'
import type { TransferTicket } from './messages'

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
  upload(run: SyncRun, order: FileTransferOrder): Promise<void>
  download(run: SyncRun, order: FileTransferOrder): Promise<void>
}
