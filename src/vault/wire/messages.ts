import type { SyncPolicy } from '../status/facts'
import type { StorageUsage } from '../status/storage-usage'

/** An account has one vault; the protocol could name more. */
export const DEFAULT_VAULT_ID = '$DEFAULT_VAULT$'
export const SYNC_PROTOCOL = 2

export type SyncOp = 'sync_state' | 'begin_upload' | 'commit' | 'begin_download' | 'delete'

/** One entry of the server's change feed: the newest state of a path. */
export interface RemoteChange {
  path: string
  versionId?: string
  hash?: string
  size?: number
  deleted?: boolean
  syncSeq?: number
  seq?: number
}

/** What any answer of the control channel may carry. `status` says how the request went. */
export interface SyncReply {
  status?: number
  code?: string
  error?: string
  message?: string
  syncPolicy?: SyncPolicy
  storage?: StorageUsage
  /** Another one than before: the server may have been given an older state. */
  origin?: string
}

export interface SyncStateReply extends SyncReply {
  changes: RemoteChange[]
  syncSeq?: number
  /** The server has forgotten changes of which it had told this device: those after this one. */
  keptSeq?: number
}

/** Where the bytes of a file go to or come from, and what the transfer has to bring along. */
export interface TransferTicket {
  requiredHeaders?: Record<string, string>
  /** Passed on as they came. */
  vaultDbId?: unknown
  tokenPayload?: unknown
}

export interface BeginUploadReply extends SyncReply, TransferTicket {
  uploadUrl?: string
  /** The version that this upload creates. */
  versionId?: string
  /** Somebody else changed the path: the upload goes to `conflictPath` instead. */
  conflict?: boolean
  conflictPath?: string
  conflictReason?: string
  canonicalDeleted?: boolean
  currentVersionId?: string
  remoteVersionId?: string
  serverVersionId?: string
}

export interface CommitReply extends SyncReply {
  syncSeq?: number
}

export interface BroughtContent {
  bytes: Uint8Array<ArrayBuffer>
  /** SHA-256 in lower-case hexadecimal digits. */
  hash: string
}

export interface BeginDownloadReply extends SyncReply, TransferTicket {
  downloadUrl?: string
  /** What lies there, when it was brought along. */
  content?: BroughtContent
  size?: number
  hash?: string
}

export interface DeleteReply extends SyncReply {
  syncSeq?: number
  currentVersionId?: string
}
