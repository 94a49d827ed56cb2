import { isEarlierVersion } from '../records/metadata-document'
import { type RemoteChange, DEFAULT_VAULT_ID as VAULT } from '../wire/messages'
import type { FullPullMemory } from './full-pull-memory'
import { pullRemoteChanges, type RemotePull } from './pull'
import type { LocalFileState } from './rules/content-rules'
import {
  readChangeSyncSeq,
  shouldHealMissingMetadata,
  shouldPullLiveSnapshotForOrphanCheck,
} from './rules/cursor-rules'
import { isSyncablePath, shouldAutoUploadPath } from './rules/path-rules'
import type { SyncRun } from './run'

export interface RemoteKnowledge {
  /** The newest change of each path. */
  changes: Map<string, RemoteChange>
  cursor: number
  origin: string | undefined
  /** The server knows no other paths. */
  isWholeFeed: boolean
  /** The server lacks part of what it once had. */
  isServerSetBack: boolean
  /** It has forgotten only what came after this change. */
  keptSeq: number
}

type LocalFiles = ReadonlyMap<string, LocalFileState>

/** Asks the server what has changed, and for everything when something does not add up. */
export async function learnRemoteChanges(
  run: SyncRun,
  local: LocalFiles,
  since: number,
  memory: FullPullMemory,
): Promise<RemoteKnowledge> {
  const latest = await pullLatestChanges(run, since)
  const { origin } = latest.lastReply ?? {}
  const isSetBack = isBehindUs(run, latest, since) || run.metadata.isServerSetBack(VAULT)
  const knownOrigin = run.metadata.getOrigin(VAULT)
  if (isSetBack || (knownOrigin && knownOrigin !== origin)) {
    console.warn(`[sync] the server began anew; reading its whole feed (since=${since})`)
    const whole = await pullRemoteChanges(run, 0, run.metadata.getHeard(VAULT))
    const changes = newestByPath(whole.changes)
    const { keptSeq } = whole.lastReply ?? {}
    return {
      changes,
      cursor: whole.cursor,
      origin,
      isWholeFeed: !whole.truncated,
      isServerSetBack:
        isSetBack || keptSeq !== undefined || lacksKnownVersions(run, changes, since),
      keptSeq: keptSeq ?? 0,
    }
  }
  const whole = since > 0 ? await pullWholeFeedIfNeeded(run, local, latest, memory) : latest
  // A feed too long to be read whole lacks its end.
  const changes = whole?.truncated === false ? [] : latest.changes
  return {
    changes: newestByPath([...(whole?.changes ?? []), ...changes]),
    cursor: Math.max(latest.cursor, whole?.cursor ?? 0),
    origin,
    isWholeFeed: whole?.truncated === false,
    isServerSetBack: false,
    keptSeq: 0,
  }
}

/** The server has counted fewer changes than it once told us of. */
function isBehindUs({ metadata }: SyncRun, { lastReply }: RemotePull, since: number): boolean {
  let known = since
  for (const { syncSeq = 0 } of Object.values(metadata.getAllFiles(VAULT))) {
    known = Math.max(known, syncSeq)
  }
  return lastReply?.syncSeq !== undefined && lastReply.syncSeq < known
}

/**
 * The server should still have what it has told us of: no path may be missing, no old version may
 * have come back, and no number may have been given to two changes.
 */
function lacksKnownVersions(
  { metadata }: SyncRun,
  changes: ReadonlyMap<string, RemoteChange>,
  since: number,
): boolean {
  const synced = new Map(
    Object.entries(metadata.getAllFiles(VAULT)).filter(
      ([, file]) => file.versionId && !file.deleted && file.blobVerified,
    ),
  )
  const contradicts = (change: RemoteChange) => {
    const { path, versionId } = change
    const number = readChangeSyncSeq(change) ?? Number.POSITIVE_INFINITY
    const file = synced.get(path)
    const isFromBefore = since === 0 || number <= Math.max(since, file?.syncSeq ?? 0)
    return (
      isEarlierVersion(file, versionId) ||
      (isFromBefore && file !== undefined && file.versionId !== versionId)
    )
  }
  return (
    [...synced.keys()].some((path) => !changes.has(path)) ||
    [...changes.values()].some(contradicts) ||
    isAnyNumberReused([...synced.values(), ...changes.values()])
  )
}

/** Two files here can share a number, too: the server may have gone back between their uploads. */
function isAnyNumberReused(
  changes: Pick<RemoteChange, 'syncSeq' | 'seq' | 'versionId'>[],
): boolean {
  const versions = new Map<number, string | undefined>()
  return changes.some((change) => {
    const number = readChangeSyncSeq(change)
    if (number === undefined) return false
    if (versions.has(number)) return versions.get(number) !== change.versionId
    versions.set(number, change.versionId)
    return false
  })
}

async function pullLatestChanges(run: SyncRun, since: number): Promise<RemotePull> {
  const { serverUrl, credentials } = run.connection
  console.info(`[sync] sync_state request: env=${credentials.env} url=${serverUrl} since=${since}`)
  const pull = await pullRemoteChanges(run, since)
  const { changes, cursor, truncated, lastReply } = pull
  console.info(
    `[sync] sync_state response: changes=${changes.length} syncSeq=${cursor} truncated=${truncated} error=${lastReply?.error ?? ''}`,
  )
  if (!changes.length) {
    console.info('[sync] full response:', JSON.stringify(lastReply)?.slice(0, 500))
  }
  return pull
}

/** Files are missing here, are here without any record of a sync, or are missing there. */
async function pullWholeFeedIfNeeded(
  run: SyncRun,
  local: LocalFiles,
  { changes, cursor, remoteFileCount }: RemotePull,
  memory: FullPullMemory,
): Promise<RemotePull | undefined> {
  const isBehind = changes.length === 0 && local.size < remoteFileCount
  if (isBehind && memory.isNewCount(remoteFileCount, cursor)) {
    console.warn(
      `[sync] Local files (${local.size}) behind remote (${remoteFileCount}). Pulling since=0 for full snapshot resync.`,
    )
    const pull = await pullRemoteChanges(run, 0)
    console.info(
      `[sync] Resync with since=0 result: changes=${pull.changes.length} syncSeq=${pull.cursor}`,
    )
    return pull
  }
  const missingMetadataPaths = memory.unexplained(pathsWithoutMetadata(run, local), local)
  const remotePaths = new Set(changes.map(({ path }) => path))
  if (shouldHealMissingMetadata({ hasSyncedBefore: true, missingMetadataPaths, remotePaths })) {
    console.info(`[sync] metadata heal for ${missingMetadataPaths.length} path(s) without cache`)
    return pullRemoteChanges(run, 0)
  }
  const syncedLocalCount = countSyncedFiles(run, local)
  const counts = { hasSyncedBefore: true, remoteFileCount, syncedLocalCount }
  if (!shouldPullLiveSnapshotForOrphanCheck(counts)) return undefined
  return memory.isNewCount(remoteFileCount, cursor) ? pullRemoteChanges(run, 0) : undefined
}

function countSyncedFiles({ metadata }: SyncRun, local: LocalFiles): number {
  const cached = metadata.getAllFiles(VAULT)
  return [...local.keys()].filter((path) => {
    const file = cached[path]
    return file && !file.deleted && file.blobVerified && file.versionId
  }).length
}

export function pathsWithoutMetadata({ metadata }: SyncRun, local: LocalFiles): string[] {
  const cached = metadata.getAllFiles(VAULT)
  return [...local.keys()].filter((path) => !cached[path] && shouldAutoUploadPath(path))
}

/** The feed is in order of time. Hidden files of other devices are none of our business. */
function newestByPath(changes: RemoteChange[]): Map<string, RemoteChange> {
  const syncable = changes.filter(({ path }) => isSyncablePath(path))
  return new Map(syncable.map((change) => [change.path, change]))
}
