import type { PrivateSyncFailure, SyncFileState } from '@/vault/records/metadata-document'
import type { RemoteChange } from '@/vault/wire/messages'

export const SYNC_STATE_PAGE_LIMIT = 1000
export const SYNC_IDLE_INTERVAL_MS = 60_000
export const SYNC_ACTIVE_INTERVAL_MS = 5_000
export const PRIVATE_SYNC_RETRY_INTERVAL_MS = 300_000

export function readChangeSyncSeq(
  change: Pick<RemoteChange, 'syncSeq' | 'seq'>,
): number | undefined {
  return [change.syncSeq, change.seq].find((seq) => Number.isFinite(seq))
}

/**
 * Where the next page, or the next pull, begins. After a full page more may wait behind its last
 * change, so that the server's own counter does not count yet.
 */
export function resolveSyncCursorAfterPull({
  previousSyncSeq,
  responseSyncSeq,
  changes,
  limit,
}: {
  previousSyncSeq: number
  responseSyncSeq?: number
  changes: readonly RemoteChange[]
  limit: number
}): { cursor: number; truncated: boolean } {
  let highest = previousSyncSeq
  for (const change of changes) highest = Math.max(highest, readChangeSyncSeq(change) ?? 0)
  const truncated = changes.length >= (limit > 0 ? limit : SYNC_STATE_PAGE_LIMIT)
  const isServerCounterKnown = !truncated && Number.isFinite(responseSyncSeq)
  return {
    cursor: isServerCounterKnown ? Math.max(highest, responseSyncSeq ?? 0) : highest,
    truncated,
  }
}

export function countCachedLiveSyncFiles(
  files: Readonly<Record<string, SyncFileState>> | undefined,
): number {
  return Object.values(files ?? {}).filter((file) => !file.deleted && !file.remoteMissing).length
}

/** A vault that was emptied from outside is filled again instead of emptying the server's. */
export function shouldResetStaleMetadataForEmptyLocalVault({
  localFileCount,
  cachedLiveFileCount,
}: {
  localFileCount: number
  cachedLiveFileCount: number
}): boolean {
  return localFileCount === 0 && cachedLiveFileCount > 0
}

/** More synced files here than on the server: one of us has missed something. */
export function shouldPullLiveSnapshotForOrphanCheck({
  hasSyncedBefore,
  remoteFileCount,
  syncedLocalCount,
}: {
  hasSyncedBefore: boolean
  remoteFileCount: number
  syncedLocalCount: number
}): boolean {
  return hasSyncedBefore && remoteFileCount > 0 && syncedLocalCount > remoteFileCount
}

/** Files of which nothing is known may have been synced before the knowledge was lost. */
export function shouldHealMissingMetadata({
  hasSyncedBefore,
  missingMetadataPaths,
  remotePaths,
}: {
  hasSyncedBefore: boolean
  missingMetadataPaths: readonly string[]
  remotePaths: ReadonlySet<string>
}): boolean {
  return hasSyncedBefore && missingMetadataPaths.some((path) => !remotePaths.has(path))
}

export function shouldSkipPrivateSyncRetry(
  failure: PrivateSyncFailure | undefined,
  now: number,
  interval = PRIVATE_SYNC_RETRY_INTERVAL_MS,
  { manual = false } = {},
): boolean {
  if (!failure || manual) return false
  const sinceMs = now - failure.lastAttemptAt
  // A time to come was recorded while the clock was wrong.
  return sinceMs >= 0 && sinceMs < interval
}
