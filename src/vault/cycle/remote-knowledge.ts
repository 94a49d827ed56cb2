import { DEFAULT_VAULT_ID, type RemoteChange } from '../wire/messages'
import type { FullPullMemory } from './full-pull-memory'
import { pullRemoteChanges, type RemotePull } from './pull'
import {
  isCompleteLiveRemoteSnapshot,
  isSyncablePath,
  type LocalFileState,
  shouldAutoUploadPath,
  shouldHealMissingMetadata,
  shouldPullLiveSnapshotForOrphanCheck,
} from './rules'
import type { SyncRun } from './run'

export interface RemoteKnowledge {
  /** The newest change of each path. */
  changes: Map<string, RemoteChange>
  cursor: number
  /** Everything that the server holds, when a whole list of it was pulled. */
  liveRemotePaths?: ReadonlySet<string>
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
  const whole = since > 0 ? await pullWholeFeedIfNeeded(run, local, latest, memory) : undefined
  const snapshot = whole ?? (await pullOrphanSnapshot(run, local, since, latest, memory))
  // A feed too long to be read whole lacks its end.
  const changes = whole?.truncated === false ? [] : latest.changes
  return {
    changes: newestByPath([...(whole?.changes ?? []), ...changes]),
    cursor: Math.max(latest.cursor, whole?.cursor ?? 0),
    liveRemotePaths: snapshot && livePathsOf(snapshot, latest.remoteFileCount),
  }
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

/** Files are missing here, or are here without any record of a sync. */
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
  if (!shouldHealMissingMetadata({ hasSyncedBefore: true, missingMetadataPaths, remotePaths })) {
    return undefined
  }
  console.info(`[sync] metadata heal for ${missingMetadataPaths.length} path(s) without cache`)
  return pullRemoteChanges(run, 0)
}

export function pathsWithoutMetadata({ metadata }: SyncRun, local: LocalFiles): string[] {
  const cached = metadata.getAllFiles(DEFAULT_VAULT_ID)
  return [...local.keys()].filter((path) => !cached[path] && shouldAutoUploadPath(path))
}

/** More files were synced than the server holds: a deletion may have been missed. */
async function pullOrphanSnapshot(
  run: SyncRun,
  local: LocalFiles,
  since: number,
  { cursor, remoteFileCount }: RemotePull,
  memory: FullPullMemory,
): Promise<RemotePull | undefined> {
  const cached = run.metadata.getAllFiles(DEFAULT_VAULT_ID)
  const syncedLocalCount = [...local.keys()].filter((path) => {
    const file = cached[path]
    return file && !file.deleted && file.blobVerified && file.versionId
  }).length
  const counts = { hasSyncedBefore: since > 0, remoteFileCount, syncedLocalCount }
  if (!shouldPullLiveSnapshotForOrphanCheck(counts)) return undefined
  return memory.isNewCount(remoteFileCount, cursor) ? pullRemoteChanges(run, 0) : undefined
}

function livePathsOf(pull: RemotePull, knownFileCount: number): ReadonlySet<string> | undefined {
  const remoteFileCount = pull.remoteFileCount || knownFileCount
  if (pull.truncated) {
    const { length } = pull.changes
    console.warn('[sync] orphan snapshot truncated', { changes: length, remoteFileCount })
    return undefined
  }
  const live = new Set<string>()
  for (const { path, deleted } of pull.changes) {
    if (deleted) live.delete(path)
    else live.add(path)
  }
  const liveRemotePathCount = live.size
  return isCompleteLiveRemoteSnapshot({ remoteFileCount, liveRemotePathCount }) ? live : undefined
}

/** The feed is in order of time. Hidden files of other devices are none of our business. */
function newestByPath(changes: RemoteChange[]): Map<string, RemoteChange> {
  const syncable = changes.filter(({ path }) => isSyncablePath(path))
  return new Map(syncable.map((change) => [change.path, change]))
}
