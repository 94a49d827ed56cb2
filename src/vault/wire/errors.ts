import type { SyncPolicy, SyncProblem } from '../status/facts'
import type { SyncOp, SyncReply } from './messages'

/** The user wants no transfers over cellular data, and there is no other connection. */
export class CellularSyncPausedError extends Error {
  override readonly name = 'CellularSyncPausedError'

  constructor() {
    super('Vault sync paused on cellular')
  }
}

/** The server no longer lets this version of the app do that. */
export class SyncClientTooOldError extends Error {
  override readonly name = 'SyncClientTooOldError'

  constructor(
    readonly op: SyncOp,
    readonly policy: SyncPolicy,
  ) {
    super(policy.message ?? 'Sync client too old; please upgrade.')
  }
}

/** The server could not take over an upload that was true when it began. */
export class SyncCommitConflictError extends Error {
  override readonly name = 'SyncCommitConflictError'

  constructor(readonly code?: string) {
    super(`commit returned status 409${code ? ` (${code})` : ''}`)
  }
}

/** The file to delete has a newer version on the server. */
export class SyncDeleteConflictError extends Error {
  override readonly name = 'SyncDeleteConflictError'

  constructor(readonly currentVersionId?: string) {
    super('delete returned status 409 - Conflict')
  }
}

/** The server sent our text to a conflict copy, but does not say what the note itself is now. */
export class ConflictRestoreError extends Error {
  override readonly name = 'ConflictRestoreError'

  constructor(path: string) {
    super(`[Conflict restore failed: ${path}] missing remote currentVersionId`)
  }
}

/** The server has started again amid the work: its state may be an older one. */
export class ServerStartedAgainError extends Error {
  override readonly name = 'ServerStartedAgainError'

  constructor() {
    super('The server has started again. Try once more.')
  }
}

/** A failure that the user can do something about. */
export class SyncProblemError extends Error {
  override readonly name = 'SyncProblemError'

  constructor(
    message: string,
    readonly kind: SyncProblem['kind'],
  ) {
    super(message)
  }
}

/** "Insufficient Storage" */
const NO_ROOM = 507

export function requestError(text: string, status: number): Error {
  return status === NO_ROOM ? new SyncProblemError(text, 'server_full') : new SyncRequestError(text)
}

/** The server, or something before it, did not take the request itself. */
class SyncRequestError extends Error {
  override readonly name = 'SyncRequestError'
}

/** A download brought something else than was announced. The text names paths and sizes. */
export class DownloadContentError extends Error {
  override readonly name = 'DownloadContentError'
}

/** The user changed a file while the sync was about to replace it: the next cycle looks anew. */
export class LocalFileChangedError extends Error {
  override readonly name = 'LocalFileChangedError'

  constructor(path: string) {
    super(`Changed during the sync: ${path}`)
  }
}

const NOT_FOUND = /\bclose 1011\b|(HTTP|download failed:|begin_download status) 4(04|10)\b/

/** Tells whether the server has lost the content of a version. */
export function isRemoteBlobNotFoundError(error: unknown): boolean {
  if (error instanceof DownloadContentError || error instanceof SyncRequestError) return false
  return NOT_FOUND.test(error instanceof Error ? error.message : String(error))
}

/** For example "delete status 500 - The disk is full." */
export function refusalText(what: string, { status, error, message }: SyncReply): string {
  const reason = error || message
  return `${what} ${status}${reason ? ` - ${reason}` : ''}`
}
