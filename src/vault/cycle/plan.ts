import { isEarlierVersion, type SyncFileState } from '../records/metadata-document'
import type { RemoteChange } from '../wire/messages'
import {
  canonicalPathFromConflictPath,
  isAutoSyncableFileSize,
  isEmptyContentHash,
  type LocalFileState,
  type RemoteVersion,
  resolveMissingLocalDownload,
  resolveUploadBaseVersionId,
  shouldAutoUploadPath,
  shouldBindLocalToRemote,
  shouldDeleteRemoteAfterLocalRemoval,
  shouldDownloadInsteadOfUploadingEmptyLocal,
  shouldEnqueueDiffUpload,
  shouldFetchRemoteFileLocally,
  shouldFollowRemoteTombstone,
} from './rules'

/** What a cycle knows before it decides anything. */
export interface SyncKnowledge {
  local: ReadonlyMap<string, LocalFileState>
  /** Local files that take no part: left alone on both sides. */
  leftOut: ReadonlySet<string>
  cached: Readonly<Record<string, SyncFileState>>
  /** The newest change of each path. */
  changes: ReadonlyMap<string, RemoteChange>
  /** The server knows no other paths. */
  isWholeFeed: boolean
  /** The server lacks part of what it once had: what it holds may be older than what is here. */
  isServerSetBack: boolean
  /** Whether a version was sent from here, although its upload was never confirmed. */
  isOwnVersion(path: string, versionId: string | undefined): boolean
  hasSyncedBefore: boolean
  isPrivate: boolean
  maxFileBytes: number
}

interface StepDetails {
  /** Both sides hold the same text already. */
  bind: { versionId: string; syncSeq?: number; local: LocalFileState }
  /** The server should hold this text: find out. */
  verify: { versionId: string; local: LocalFileState }
  upload: { baseVersionId?: string; intent?: 'replace_canonical' }
  download: RemoteVersion
  'delete-remote': { versionId: string }
  'delete-local': { versionId?: string }
  /** Deleted on the server, and not here either. */
  'note-deletion': { versionId?: string }
  'skip-large': { size: number }
}

export type StepOf<Kind extends keyof StepDetails> = {
  [K in Kind]: { kind: K; path: string; local?: LocalFileState } & StepDetails[K]
}[Kind]

/** One thing to do about one path. */
export type SyncStep = StepOf<keyof StepDetails>

export function stepsOfKind<Kind extends keyof StepDetails>(
  steps: readonly SyncStep[],
  ...kinds: Kind[]
): StepOf<Kind>[] {
  const wanted: readonly string[] = kinds
  return steps.filter((step): step is SyncStep & StepOf<Kind> => wanted.includes(step.kind))
}

type Upload = StepOf<'upload'>
type Removal = StepOf<'delete-remote'>

/**
 * The removals of notes whose text goes up again under another path, by that upload. Until then, the
 * server's copy may be the only one that other devices can get.
 */
export function pairMoves(
  removals: readonly Removal[],
  uploads: readonly Upload[],
  cached: SyncKnowledge['cached'],
): Map<Upload, Removal[]> {
  const byText = new Map<string, Upload>()
  for (const upload of uploads) {
    // A renamed note still has the record of its text from before.
    for (const hash of [upload.local?.hash, cached[upload.path]?.hash]) {
      if (hash) byText.set(hash, upload)
    }
  }
  const moves = new Map<Upload, Removal[]>()
  for (const removal of removals) {
    const upload = byText.get(cached[removal.path]?.hash ?? '')
    if (upload) moves.set(upload, [...(moves.get(upload) ?? []), removal])
  }
  return moves
}

/** Decides about every path, each once: no step of a cycle can undo another. */
export function planSyncCycle(known: SyncKnowledge): SyncStep[] {
  const paths = new Set([
    ...known.local.keys(),
    ...known.changes.keys(),
    ...Object.keys(known.cached),
  ])
  return [...paths].flatMap((path) => {
    if (known.leftOut.has(path)) return []
    const local = known.local.get(path)
    return (local ? planPresentFile(path, local, known) : planAbsentFile(path, known)) ?? []
  })
}

function planPresentFile(
  path: string,
  local: LocalFileState,
  known: SyncKnowledge,
): SyncStep | undefined {
  const cached = known.cached[path]
  const change = known.changes.get(path)
  const remote = change?.deleted ? undefined : change
  const isChangeOutdated = change !== undefined && isOutdated(path, change, known)

  if (change?.deleted && isDeletionFollowed(path, local, cached, change, known)) {
    return { kind: 'delete-local', path, local, versionId: change.versionId }
  }
  // Put back in time, yet the server may still hear of the deletion: it must find a newer version.
  const isDeletionUnderWay =
    cached?.pendingRemoteDelete === true && cached.versionId === remote?.versionId
  if (
    remote?.versionId &&
    !isDeletionUnderWay &&
    shouldBindLocalToRemote({ localState: local, cached, remoteChange: remote })
  ) {
    return { kind: 'bind', path, local, versionId: remote.versionId, syncSeq: remote.syncSeq }
  }
  if (remote && shouldDownloadInsteadOfUploadingEmptyLocal(local.size, remote.size)) {
    return planDownload(path, remote, known, local)
  }
  const isRemoteOutdated = isChangeOutdated && remote !== undefined
  if (isDeletionUnderWay || isRemoteOutdated || isToUpload(path, local, cached, remote, known)) {
    // A note written anew after its deletion builds on whatever was deleted last.
    const isBuiltOnChange = isChangeOutdated || (cached?.deleted && change?.deleted)
    return planUpload(path, local, cached, isBuiltOnChange ? change?.versionId : undefined)
  }
  if (!cached || cached.deleted) return undefined
  // The server has lost it. Edited conflict copies are among what it would never get otherwise.
  if (!change && known.isWholeFeed && cached.versionId) {
    return planUpload(path, local, cached, undefined)
  }
  // A text that is neither uploaded nor known to the server exists nowhere else.
  if (cached.hash !== local.hash) return undefined
  if (change && isForgotten(cached, change, known)) {
    return planUpload(path, local, cached, change.deleted ? change.versionId : undefined)
  }
  return planSyncedFile(path, local, cached, remote, known)
}

function planUpload(
  path: string,
  local: LocalFileState,
  cached: SyncFileState | undefined,
  baseVersionId: string | undefined,
): SyncStep {
  return {
    kind: 'upload',
    path,
    local,
    baseVersionId: baseVersionId || resolveUploadBaseVersionId({ cached }),
    intent: cached?.replaceCanonical ? 'replace_canonical' : undefined,
  }
}

/** The server has another text or a deletion, but may never have heard of ours. */
function isForgotten(
  { versionId }: SyncFileState,
  change: RemoteChange,
  { isServerSetBack }: SyncKnowledge,
): boolean {
  if (!versionId || change.versionId === versionId) return false
  return change.deleted === true || isServerSetBack
}

/**
 * Whether the version was here before, and the user has gone on since: its upload was never
 * confirmed, or the server has been given an older state.
 */
function isOutdated(
  path: string,
  { versionId }: RemoteChange,
  { cached, isOwnVersion }: SyncKnowledge,
): boolean {
  const known = cached[path]
  if (known?.versionId === versionId || !shouldAutoUploadPath(path)) return false
  return isOwnVersion(path, versionId) || isEarlierVersion(known, versionId)
}

/** The file is as it was when it was last synced. */
function planSyncedFile(
  path: string,
  local: LocalFileState,
  cached: SyncFileState,
  remote: RemoteChange | undefined,
  known: SyncKnowledge,
): SyncStep | undefined {
  const file = { path, localPresent: true, locallyModified: false, cached }
  if (remote && shouldFetchRemoteFileLocally({ ...file, remoteChange: remote })) {
    return planDownload(path, remote, known, local)
  }
  const { versionId, remoteMissing, blobVerified } = cached
  if (!versionId || remoteMissing || blobVerified) return undefined
  if (known.isPrivate) return planDownload(path, cached, known, local)
  return { kind: 'verify', path, local, versionId }
}

function isDeletionFollowed(
  path: string,
  local: LocalFileState,
  cached: SyncFileState | undefined,
  deletion: RemoteChange,
  { hasSyncedBefore, isServerSetBack }: SyncKnowledge,
): boolean {
  // The user has put the file back since.
  if (cached?.deleted) return false
  // The server may have forgotten that a note was written anew; a conflict copy has one text.
  const isOther = isServerSetBack && cached?.versionId !== deletion.versionId
  if (isOther || isEarlierVersion(cached, deletion.versionId)) {
    return !shouldAutoUploadPath(path) && deletion.hash === local.hash
  }
  // After the first sync, an unknown file is a new one, whatever was deleted there before.
  if (!cached && (hasSyncedBefore || isEmptyContentHash(local.hash))) return false
  return shouldFollowRemoteTombstone({ localState: local, cached, remoteTombstone: deletion })
}

function isToUpload(
  path: string,
  localState: LocalFileState,
  cached: SyncFileState | undefined,
  remoteChange: RemoteChange | undefined,
  { hasSyncedBefore }: SyncKnowledge,
): boolean {
  const isSynced = cached !== undefined && !cached.deleted
  // What the user moved to the name of a conflict copy is a note like any other.
  const notePath = isSynced ? path : (canonicalPathFromConflictPath(path) ?? path)
  const file = { path: notePath, localState, cached, remoteChange, hasSyncedBefore }
  if (shouldEnqueueDiffUpload(file)) return true
  // Even an empty note is worth it when the user renamed it or put it back.
  return !remoteChange && cached?.deleted === true
}

function planAbsentFile(path: string, known: SyncKnowledge): SyncStep | undefined {
  const cached = known.cached[path]
  const change = known.changes.get(path)
  if (change?.deleted) {
    const isNoted = cached?.deleted && cached.versionId === change.versionId
    if (isNoted && !cached.pendingRemoteDelete) return undefined
    return { kind: 'note-deletion', path, versionId: change.versionId }
  }
  const file = { path, localPresent: false, locallyModified: false, cached, remoteChange: change }
  if (cached && shouldDeleteRemoteAfterLocalRemoval(file)) {
    return { kind: 'delete-remote', path, versionId: cached.versionId }
  }
  if (cached && change?.versionId && isOutdated(path, change, known)) {
    return { kind: 'delete-remote', path, versionId: change.versionId }
  }
  if (change && shouldFetchRemoteFileLocally(file)) return planDownload(path, change, known)
  const again = resolveMissingLocalDownload(file)
  return again && planDownload(path, again, known)
}

function planDownload(
  path: string,
  { versionId, syncSeq, size, hash }: Partial<RemoteVersion>,
  { maxFileBytes }: SyncKnowledge,
  local?: LocalFileState,
): SyncStep | undefined {
  if (!versionId) return undefined
  if (size && !isAutoSyncableFileSize(size, maxFileBytes)) return { kind: 'skip-large', path, size }
  return { kind: 'download', path, local, versionId, syncSeq, size, hash }
}
