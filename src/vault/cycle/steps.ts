import type { SyncedVersion } from '../records/metadata-store'
import { trafficCounter } from '../status/traffic-counter'
import {
  ConflictRestoreError,
  isRemoteBlobNotFoundError,
  refusalText,
  SyncDeleteConflictError,
} from '../wire/errors'
import { DEFAULT_VAULT_ID, type RemoteChange } from '../wire/messages'
import type { StepOf } from './plan'
import type { LocalFileState } from './rules/content-rules'
import { planConflictCanonicalRestore, type RemoteVersion } from './rules/file-rules'
import { SYNC_CONFLICT_MARKER } from './rules/path-rules'
import type { SyncRun } from './run'
import { downloadVersion, probeRemoteBlob, type StagedFile } from './transfer/download'
import { deleteLocalFile, placeDownload, splitConflict } from './transfer/local-files'
import { type SyncUploadResult, uploadWithCommitRetry } from './transfer/upload'

/** Local file and server version are the same from now on. */
export function recordSynced(
  { metadata }: SyncRun,
  path: string,
  content: LocalFileState,
  version: SyncedVersion,
): void {
  metadata.recordSynced(DEFAULT_VAULT_ID, path, content, version)
}

export async function verifyStep(
  run: SyncRun,
  { path, local, versionId }: StepOf<'verify'>,
): Promise<void> {
  const result = await probeRemoteBlob(run, path, versionId)
  if (result === 'ok') recordSynced(run, path, local, { versionId })
  else if (result === 'missing') {
    console.info('[sync] remote blob missing (probe)', path)
    reconcileMissingRemoteBlob(run, path, local)
  } else console.warn('[sync] remote blob probe inconclusive', path)
}

/**
 * The server has lost a content. It is not asked for again until the file changes. What is written here
 * is not based on that version: else it would replace the text where other devices still have it.
 */
function reconcileMissingRemoteBlob(
  { metadata }: SyncRun,
  path: string,
  local: LocalFileState | undefined,
): void {
  const versionId = metadata.getFileState(DEFAULT_VAULT_ID, path)?.versionId ?? ''
  if (local) metadata.markRemoteMissing(DEFAULT_VAULT_ID, path, versionId, local)
  else metadata.markRemoteGhost(DEFAULT_VAULT_ID, path, versionId)
}

/**
 * Writes down what is to be deleted before the server hears of it. Otherwise its deletions, when
 * their answers are lost, would seem to be those of another device and reach files put back here.
 */
export async function recordDeletions(
  { metadata }: SyncRun,
  steps: readonly StepOf<'delete-remote'>[],
): Promise<void> {
  for (const { path, versionId } of steps) {
    metadata.markFileDeleted(DEFAULT_VAULT_ID, path, versionId, { pendingRemoteDelete: true })
  }
  if (steps.length) await metadata.whenSaved()
}

/** Deletes on the server what was deleted here; gives the newer version it has, to be restored. */
export async function deleteRemoteStep(
  run: SyncRun,
  { path, versionId }: StepOf<'delete-remote'>,
): Promise<RemoteVersion | undefined> {
  // The user may have put it back.
  if (await run.vaultFS.exists(path)) return undefined
  // After the next start, one that could not be written down would seem to be another device's.
  if (run.metadata.saveError) throw run.metadata.saveError
  try {
    await performDelete(run, path, versionId)
  } catch (error) {
    if (!(error instanceof SyncDeleteConflictError)) throw error
    const { currentVersionId } = error
    // An upload from here that was never confirmed goes with the note.
    if (currentVersionId && run.metadata.isOwnVersion(path, currentVersionId)) {
      await performDelete(run, path, currentVersionId)
    } else {
      console.warn('[sync] delete conflict; restoring remote version', path)
      return currentVersionId ? { versionId: currentVersionId } : undefined
    }
  }
  run.metadata.markFileDeleted(DEFAULT_VAULT_ID, path, versionId)
  run.board.stats.filesDeletedLocal += 1
  return undefined
}

async function performDelete({ ask }: SyncRun, path: string, baseVersionId: string): Promise<void> {
  const request = { path, vaultId: DEFAULT_VAULT_ID, baseVersionId }
  const reply = await ask('delete', request)
  if (reply.status === 409) throw new SyncDeleteConflictError(reply.currentVersionId)
  if (reply.status !== 200) throw new Error(refusalText('delete status', reply))
}

export async function uploadStep(
  run: SyncRun,
  { path, baseVersionId, intent }: StepOf<'upload'>,
  changes: ReadonlyMap<string, RemoteChange>,
): Promise<void> {
  const before = run.metadata.getFileState(DEFAULT_VAULT_ID, path)
  const result = await uploadWithCommitRetry(run, { path, baseVersionId, intent })
  const { uploaded, versionId } = result
  run.board.stats.bytesUploaded += uploaded.size
  run.board.stats.filesUploaded += 1
  trafficCounter.recordUpload(uploaded.size)
  if (result.finalPath !== path) return settleConflict(run, path, result, changes.get(path))
  const after = run.metadata.getFileState(DEFAULT_VAULT_ID, path)
  recordSynced(run, path, uploaded, result)
  // The user has deleted the note, or put another one in its place, while it was on its way.
  if (after !== before && after?.pendingRemoteDelete) {
    const pending = { pendingRemoteDelete: true }
    run.metadata.markFileDeleted(DEFAULT_VAULT_ID, path, versionId, pending)
  }
}

/** Our text has become a conflict copy; the note takes the state that it has on the server. */
async function settleConflict(
  run: SyncRun,
  path: string,
  result: SyncUploadResult,
  change: RemoteChange | undefined,
): Promise<void> {
  const { metadata, board } = run
  const { finalPath: conflictPath, beginUploadResponse, uploaded } = result
  const remoteChanges = change ? [change] : []
  const restore = planConflictCanonicalRestore({ path, beginUploadResponse, remoteChanges })
  const canonical =
    restore.kind === 'download' ? await fetchCanonical(run, path, restore.versionId) : undefined

  const isLost = restore.kind === 'download' && !canonical
  // Whoever writes on in this note must not be in conflict with a lost text at each pause, for good: ours
  // goes on as a note of its own. The copy arrives beside it.
  const place = isLost ? conflictPath.replace(SYNC_CONFLICT_MARKER, ' ') : conflictPath
  const conflict = { conflictPath: place, hash: uploaded.hash, seen: uploaded }
  const { copy, original } = await splitConflict(run, path, conflict, canonical)
  if (copy && !isLost) recordSynced(run, conflictPath, copy, result)
  board.noteConflict(path, place, beginUploadResponse.conflictReason)

  if (restore.kind === 'canonical_deleted') {
    console.info('[sync] conflict canonical deleted on server; keeping conflict copy only', path)
    metadata.markFileDeleted(DEFAULT_VAULT_ID, path, change?.deleted ? change.versionId : undefined)
  } else if (restore.kind === 'missing_version') {
    console.error('[sync] conflict restore missing remote versionId', path)
    metadata.removeFileState(DEFAULT_VAULT_ID, path)
    throw new ConflictRestoreError(path)
  } else if (original) {
    recordSynced(run, path, original, restore)
    countDownload(run, original.size)
  } else {
    // With that version, the user can still choose the copy over the text that was lost.
    metadata.markRemoteGhost(DEFAULT_VAULT_ID, path, restore.versionId)
  }
}

/** Undefined when the server has lost the text that won. */
async function fetchCanonical(
  run: SyncRun,
  path: string,
  versionId: string,
): Promise<StagedFile | undefined> {
  await run.ensureCellularTransferAllowed()
  try {
    // It changes places with ours, and so has to lie beside it.
    return await downloadVersion({ ...run, stagingFor: () => run.vaultFS }, path, { versionId })
  } catch (error) {
    if (isRemoteBlobNotFoundError(error)) return undefined
    throw error
  }
}

export async function downloadStep(
  run: SyncRun,
  { path, local, ...version }: StepOf<'download'>,
): Promise<void> {
  let staged: StagedFile
  try {
    staged = await downloadVersion(run, path, version)
  } catch (error) {
    if (!isRemoteBlobNotFoundError(error)) throw error
    console.info('[sync] remote blob missing (download)', path)
    reconcileMissingRemoteBlob(run, path, local)
    return
  }
  const placed = await placeDownload(run, path, staged, local)
  recordSynced(run, path, placed, version)
  countDownload(run, placed.size)
}

export async function deleteLocalStep(
  run: SyncRun,
  { path, local, versionId }: StepOf<'delete-local'>,
): Promise<void> {
  await deleteLocalFile(run, path, local)
  run.metadata.markFileDeleted(DEFAULT_VAULT_ID, path, versionId)
  run.board.stats.filesDeletedRemote += 1
}

export function countDownload({ board }: SyncRun, size: number): void {
  board.stats.bytesDownloaded += size
  board.stats.filesDownloaded += 1
  trafficCounter.recordDownload(size)
}
