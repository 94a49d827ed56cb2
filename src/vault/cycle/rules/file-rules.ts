import type { SyncFileState } from '@/vault/records/metadata-document'
import type { BeginUploadReply, RemoteChange } from '@/vault/wire/messages'
import {
  isCanonicalDeletedConflictResponse,
  isEmptyContentHash,
  isIdenticalEmptyBlobPair,
  type LocalFileState,
  localContentMatchesRemote,
  shouldDownloadInsteadOfUploadingEmptyLocal,
} from './content-rules'
import { isSyncConflictPath, shouldAutoUploadPath } from './path-rules'

/**
 * What to do about one path, from the three things known of it: the local file, the state in
 * which it was last synced (`cached`), and the newest change that the server reports.
 */
interface KnownFile {
  path: string
  localPresent: boolean
  cached?: SyncFileState
  remoteChange?: RemoteChange
}

export interface RemoteVersion {
  versionId: string
  syncSeq?: number
  size?: number
  hash?: string
}

const isLive = (change: RemoteChange | undefined) => change !== undefined && !change.deleted

/** A version whose text never came here is none: what other devices have of it would be replaced. */
export function resolveUploadBaseVersionId({
  cached,
}: {
  cached?: SyncFileState
}): string | undefined {
  const isUnseen = cached?.remoteMissing && !cached.hash
  return isUnseen ? undefined : cached?.versionId || undefined
}

/** A deletion on the server reaches the local file only when no local edit would be lost. */
export function shouldFollowRemoteTombstone({
  localState,
  cached,
  remoteTombstone,
}: {
  localState: LocalFileState
  cached?: SyncFileState
  remoteTombstone?: RemoteChange
}): boolean {
  if (!remoteTombstone?.deleted) return false
  if (cached && !cached.deleted) return cached.hash === localState.hash
  return remoteTombstone.hash === localState.hash
}

/** Both sides hold the same text already: only the server's version has to be recorded. */
export function shouldBindLocalToRemote({
  localState,
  cached,
  remoteChange,
}: {
  localState: LocalFileState
  cached?: SyncFileState
  remoteChange?: RemoteChange
}): boolean {
  if (!isLive(remoteChange) || !remoteChange?.versionId) return false
  const isSame =
    localContentMatchesRemote(localState, remoteChange) ||
    isIdenticalEmptyBlobPair(localState, remoteChange)
  if (!isSame) return false
  const isKnown = cached && !cached.deleted && cached.versionId === remoteChange.versionId
  return !isKnown || !cached.blobVerified
}

export function shouldEnqueueDiffUpload({
  path,
  localState,
  cached,
  remoteChange,
  hasSyncedBefore,
}: {
  path: string
  localState: LocalFileState
  cached?: SyncFileState
  remoteChange?: RemoteChange
  hasSyncedBefore: boolean
}): boolean {
  if (!shouldAutoUploadPath(path)) return false
  if (localContentMatchesRemote(localState, remoteChange)) return false
  if (isIdenticalEmptyBlobPair(localState, remoteChange)) return false
  const remoteSize = isLive(remoteChange) ? remoteChange?.size : undefined
  if (shouldDownloadInsteadOfUploadingEmptyLocal(localState.size, remoteSize)) return false

  const isEmpty = isEmptyContentHash(localState.hash)
  if (!cached) return isLive(remoteChange) || !hasSyncedBefore || localState.size > 0 || !isEmpty
  if (cached.deleted) return cached.hash !== localState.hash || !isEmpty
  return cached.hash !== localState.hash
}

export function shouldFetchRemoteFileLocally({
  path,
  localPresent,
  locallyModified,
  cached,
  remoteChange,
}: KnownFile & { locallyModified: boolean }): boolean {
  if (locallyModified || !remoteChange || remoteChange.deleted) return false
  if (isLocalConflictCopyDismissal({ path, localPresent, cached })) return false
  const isOtherVersion = cached?.versionId !== remoteChange.versionId
  if (cached?.deleted) return Boolean(remoteChange.versionId) && isOtherVersion
  if (localPresent) return !cached?.versionId || isOtherVersion
  return isOtherVersion || !cached?.blobVerified
}

/** The user deleted a conflict copy, having settled the conflict. */
function isLocalConflictCopyDismissal({
  path,
  localPresent,
  cached,
}: Omit<KnownFile, 'remoteChange'>): boolean {
  if (localPresent || !cached || cached.deleted || cached.remoteMissing) return false
  return isSyncConflictPath(path)
}

/** The file is gone here: delete it on the server, unless the server has moved on. */
export function shouldDeleteRemoteAfterLocalRemoval({
  localPresent,
  cached,
  remoteChange,
}: KnownFile): boolean {
  if (localPresent || !cached || cached.remoteMissing || remoteChange?.deleted) return false
  if (remoteChange?.versionId && remoteChange.versionId !== cached.versionId) return false
  if (!cached.versionId) return false
  return !cached.deleted || cached.pendingRemoteDelete === true || remoteChange !== undefined
}

/** The file is gone here but stays on the server: which version to fetch again, if any. */
export function resolveMissingLocalDownload({
  path,
  localPresent,
  cached,
  remoteChange,
}: KnownFile): RemoteVersion | undefined {
  if (localPresent || !cached || cached.deleted || cached.remoteMissing) return undefined
  if (isLocalConflictCopyDismissal({ path, localPresent, cached })) return undefined
  if (isLive(remoteChange) && remoteChange?.versionId) {
    const { versionId, size, hash } = remoteChange
    return { versionId, size, hash }
  }
  if (cached.blobVerified || !cached.versionId) return undefined
  return { versionId: cached.versionId, size: cached.size, hash: cached.hash }
}

interface ConflictAnswer {
  path: string
  beginUploadResponse: BeginUploadReply
  remoteChanges: readonly RemoteChange[]
}

function resolveConflictRemoteVersionId({
  path,
  beginUploadResponse: reply,
  remoteChanges,
}: ConflictAnswer): string | undefined {
  if (isCanonicalDeletedConflictResponse(reply)) return undefined
  const pulled = remoteChanges.find((change) => change.path === path && !change.deleted)
  return (
    reply.currentVersionId ||
    reply.remoteVersionId ||
    reply.serverVersionId ||
    pulled?.versionId ||
    undefined
  )
}

type ConflictCanonicalRestore =
  | { kind: 'download'; versionId: string }
  | { kind: 'canonical_deleted' }
  | { kind: 'missing_version' }

/** What becomes of the note itself after the server sent our text to a conflict copy. */
export function planConflictCanonicalRestore(answer: ConflictAnswer): ConflictCanonicalRestore {
  if (isCanonicalDeletedConflictResponse(answer.beginUploadResponse)) {
    return { kind: 'canonical_deleted' }
  }
  const versionId = resolveConflictRemoteVersionId(answer)
  return versionId ? { kind: 'download', versionId } : { kind: 'missing_version' }
}

export function planRenameDestinationState({
  source,
  destination,
  promoteCanonical,
}: {
  source: SyncFileState
  destination?: SyncFileState
  promoteCanonical: boolean
}): SyncFileState {
  return {
    ...source,
    versionId: resolveUploadBaseVersionId({ cached: destination }) ?? '',
    earlierVersions: destination?.earlierVersions,
    deleted: false,
    blobVerified: false,
    ...(promoteCanonical && { replaceCanonical: true }),
  }
}
