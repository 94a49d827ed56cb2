import { vaultDirname } from '../files/vault-paths'
import { isEarlierVersion, type SyncFileState } from '../records/metadata-document'
import type { RemoteChange } from '../wire/messages'
import {
  isAutoSyncableFileSize,
  isEmptyContentHash,
  type LocalFileState,
  shouldDownloadInsteadOfUploadingEmptyLocal,
} from './rules/content-rules'
import {
  type RemoteVersion,
  resolveMissingLocalDownload,
  resolveUploadBaseVersionId,
  shouldBindLocalToRemote,
  shouldDeleteRemoteAfterLocalRemoval,
  shouldEnqueueDiffUpload,
  shouldFetchRemoteFileLocally,
  shouldFollowRemoteTombstone,
} from './rules/file-rules'
import { canonicalPathFromConflictPath, shouldAutoUploadPath } from './rules/path-rules'

/** What a cycle knows before it decides anything. */
export interface SyncKnowledge {
  local: ReadonlyMap<string, LocalFileState>
  /** Local files that are left alone on both sides. */
  leftOut: ReadonlySet<string>
  /** Those that are here, with or without notes in them. */
  folders: ReadonlySet<string>
  cached: Readonly<Record<string, SyncFileState>>
  /** The newest change of each path. */
  changes: ReadonlyMap<string, RemoteChange>
  /** The server knows no other paths. */
  isWholeFeed: boolean
  /** The server lacks part of what it once had: what it holds may be older than what is here. */
  isServerSetBack: boolean
  /** It has forgotten only what came after this change. */
  keptSeq: number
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
  /** A file and a folder can't have the same name; `taken` is what is here. */
  'skip-taken': { taken: string }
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

/** What is known of one path. */
interface KnownPath {
  path: string
  local?: LocalFileState
  /** The state in which it was last synced. */
  cached?: SyncFileState
  /** The newest change that the server reports. */
  change?: RemoteChange
}

type PresentFile = KnownPath & { local: LocalFileState }

/** Decides about every path, each once: no step of a cycle can undo another. */
export function planSyncCycle(knowledge: SyncKnowledge): SyncStep[] {
  const { local, cached, changes, leftOut } = knowledge
  const arriving = [...changes.values()].filter((change) => !change.deleted)
  // Where a file and a folder of one name arrive together, the many notes come before the one.
  const newFolders = arriving.flatMap((change) => foldersAround(change.path))
  const known = { ...knowledge, folders: new Set([...knowledge.folders, ...newFolders]) }
  const paths = new Set([...local.keys(), ...changes.keys(), ...Object.keys(cached)])
  return [...paths].flatMap((path) => {
    const file = { path, cached: cached[path], change: changes.get(path) }
    const here = local.get(path)
    const step = here
      ? planPresentFile({ ...file, local: here }, known)
      : planAbsentFile(file, known)
    // What is typed into a note builds on this version, if both sides hold it.
    const isAllowed = !leftOut.has(path) || step?.kind === 'bind'
    return step && isAllowed ? step : []
  })
}

function planPresentFile(file: PresentFile, known: SyncKnowledge): SyncStep | undefined {
  const { path, local, cached, change } = file
  if (change?.deleted && isDeletionFollowed(file, change, known)) {
    return { kind: 'delete-local', path, local, versionId: change.versionId }
  }
  const remote = change?.deleted ? undefined : change
  // Put back, yet the server may still hear of the deletion, from here or, when it has forgotten it,
  // from another device: it must find a newer version.
  const isDeletionUnderWay = cached?.deleted === true && cached.versionId === remote?.versionId
  if (
    remote?.versionId &&
    !isDeletionUnderWay &&
    shouldBindLocalToRemote({ localState: local, cached, remoteChange: remote })
  ) {
    return { kind: 'bind', path, local, versionId: remote.versionId, syncSeq: remote.syncSeq }
  }
  if (remote && shouldDownloadInsteadOfUploadingEmptyLocal(local.size, remote.size)) {
    return planDownload(file, remote, known)
  }
  const isChangeOutdated = change !== undefined && isOutdated(file, change, known)
  if (isDeletionUnderWay || (remote && isChangeOutdated) || isToUpload(file, remote, known)) {
    // A note written anew after its deletion builds on whatever was deleted last.
    const isBuiltOnChange = isChangeOutdated || (cached?.deleted && change?.deleted)
    return planUpload(file, isBuiltOnChange ? change?.versionId : undefined)
  }
  return cached && !cached.deleted ? planSyncedFile(file, cached, known) : undefined
}

/** The user has changed nothing that has to go up. */
function planSyncedFile(
  file: PresentFile,
  cached: SyncFileState,
  known: SyncKnowledge,
): SyncStep | undefined {
  const { path, local, change } = file
  const { versionId, remoteMissing, blobVerified } = cached
  // The server has lost it. Edited conflict copies are among what it would never get otherwise.
  if (!change && known.isWholeFeed && versionId) return planUpload(file)
  // A text that is neither uploaded nor known to the server exists nowhere else.
  if (cached.hash !== local.hash) return undefined
  if (change && isForgotten(cached, change, known)) {
    return planUpload(file, change.deleted ? change.versionId : undefined)
  }
  const state = { path, localPresent: true, locallyModified: false, cached, remoteChange: change }
  if (change && shouldFetchRemoteFileLocally(state)) return planDownload(file, change, known)
  if (!versionId || remoteMissing || blobVerified) return undefined
  if (known.isPrivate) return planDownload(file, cached, known)
  return { kind: 'verify', path, local, versionId }
}

function planAbsentFile(file: KnownPath, known: SyncKnowledge): SyncStep | undefined {
  const { path, cached, change } = file
  if (change?.deleted) {
    const isNoted = cached?.deleted && cached.versionId === change.versionId
    if (isNoted && !cached.pendingRemoteDelete) return undefined
    return { kind: 'note-deletion', path, versionId: change.versionId }
  }
  const state = { path, localPresent: false, locallyModified: false, cached, remoteChange: change }
  if (cached && shouldDeleteRemoteAfterLocalRemoval(state)) {
    return { kind: 'delete-remote', path, versionId: cached.versionId }
  }
  if (cached && change?.versionId && isOutdated(file, change, known)) {
    return { kind: 'delete-remote', path, versionId: change.versionId }
  }
  if (change && shouldFetchRemoteFileLocally(state)) return planDownload(file, change, known)
  const again = resolveMissingLocalDownload(state)
  return again && planDownload(file, again, known)
}

function planUpload({ path, local, cached }: PresentFile, baseVersionId?: string): SyncStep {
  return {
    kind: 'upload',
    path,
    local,
    baseVersionId: baseVersionId || resolveUploadBaseVersionId({ cached }),
    intent: cached?.replaceCanonical ? 'replace_canonical' : undefined,
  }
}

function planDownload(
  { path, local }: KnownPath,
  { versionId, syncSeq, size, hash }: Partial<RemoteVersion>,
  known: SyncKnowledge,
): SyncStep | undefined {
  if (!versionId) return undefined
  if (size && !isAutoSyncableFileSize(size, known.maxFileBytes)) {
    return { kind: 'skip-large', path, size }
  }
  const taken = local ? undefined : findTakenName(path, known)
  if (taken) return { kind: 'skip-taken', path, taken }
  return { kind: 'download', path, local, versionId, syncSeq, size, hash }
}

/** What has no place here would be fetched again by every cycle. */
function findTakenName(
  path: string,
  { local, leftOut, folders }: SyncKnowledge,
): string | undefined {
  if (folders.has(path)) return path
  return foldersAround(path).find((folder) => local.has(folder) || leftOut.has(folder))
}

function foldersAround(path: string): string[] {
  const folder = vaultDirname(path)
  return folder ? [folder, ...foldersAround(folder)] : []
}

function isDeletionFollowed(
  { path, local, cached }: PresentFile,
  deletion: RemoteChange,
  { hasSyncedBefore, isServerSetBack }: SyncKnowledge,
): boolean {
  // The user has put the file back since.
  if (cached?.deleted) return false
  // The server has forgotten that the note was put back.
  if (isEarlierVersion(cached, deletion.versionId)) return false
  // It may have forgotten that a note was written anew; a conflict copy has one text.
  if (isServerSetBack && cached?.versionId !== deletion.versionId) {
    return !shouldAutoUploadPath(path) && deletion.hash === local.hash
  }
  // After the first sync, an unknown file is a new one, whatever was deleted there before.
  if (!cached && (hasSyncedBefore || isEmptyContentHash(local.hash))) return false
  return shouldFollowRemoteTombstone({ localState: local, cached, remoteTombstone: deletion })
}

function isToUpload(
  { path, local, cached }: PresentFile,
  remoteChange: RemoteChange | undefined,
  { hasSyncedBefore }: SyncKnowledge,
): boolean {
  const isSynced = cached !== undefined && !cached.deleted
  // What the user moved to the name of a conflict copy is a note like any other.
  const notePath = isSynced ? path : (canonicalPathFromConflictPath(path) ?? path)
  const state = { path: notePath, localState: local, cached, remoteChange, hasSyncedBefore }
  if (shouldEnqueueDiffUpload(state)) return true
  // Even an empty note is worth it when the user renamed it or put it back.
  return !remoteChange && cached?.deleted === true
}

/**
 * Whether the version was here before, and the user has gone on since: its upload was never
 * confirmed, or the server has been given an older state.
 */
function isOutdated(
  { path, cached }: KnownPath,
  { versionId }: RemoteChange,
  { isOwnVersion }: SyncKnowledge,
): boolean {
  if (cached?.versionId === versionId || !shouldAutoUploadPath(path)) return false
  return isOwnVersion(path, versionId) || isEarlierVersion(cached, versionId)
}

/** The server has another text or a deletion, but may never have heard of ours. */
function isForgotten(
  { versionId, syncSeq = Number.POSITIVE_INFINITY }: SyncFileState,
  change: RemoteChange,
  { isServerSetBack, keptSeq }: SyncKnowledge,
): boolean {
  if (!versionId || change.versionId === versionId) return false
  return change.deleted === true || (isServerSetBack && syncSeq > keptSeq)
}
