import { currentDeviceId } from '@/api/account/device-identity'
import type { VaultFileSystem } from '@/vault/files/vault-file-system'
import { refusalText, SyncCommitConflictError, SyncProblemError } from '@/vault/wire/errors'
import { type BeginUploadReply, type CommitReply, DEFAULT_VAULT_ID } from '@/vault/wire/messages'
import { isSyncablePath } from '../rules/path-rules'
import type { SyncRun } from '../run'
import { newTransferPath } from './transfer-files'

const MAX_ATTEMPTS = 3
/** The upload was right when it began; another attempt finds out what has changed. */
const RETRYABLE_CODES = [
  'COMMIT_CONFLICT',
  'UPLOAD_TICKET_INVALID',
  'UPLOAD_TICKET_EXPIRED',
  'BLOB_MISSING',
]

interface UploadRequest {
  path: string
  /** The version that the local text is based on. */
  baseVersionId?: string
  intent?: 'replace_canonical'
}

interface UploadSnapshot {
  fs: VaultFileSystem
  path: string
  hash: string
  size: number
  /** The time of the original when the copy was made, or earlier. */
  mtimeMs: number
}

export interface SyncUploadResult {
  versionId: string
  syncSeq?: number
  /** Differs from the path when the server made the upload a conflict copy. */
  finalPath: string
  beginUploadResponse: BeginUploadReply
  uploaded: UploadSnapshot
}

export async function uploadWithCommitRetry(
  run: SyncRun,
  request: UploadRequest,
): Promise<SyncUploadResult> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await performUpload(run, request)
    } catch (error) {
      if (!(error instanceof SyncCommitConflictError) || attempt === MAX_ATTEMPTS) throw error
      const { path } = request
      const { code } = error
      console.warn('[sync] commit conflict; retrying begin_upload', { path, code, attempt })
    }
  }
}

async function performUpload(run: SyncRun, request: UploadRequest): Promise<SyncUploadResult> {
  const snapshot = await prepareUploadSnapshot(run, request.path)
  try {
    const begun = await beginUpload(run, request, snapshot)
    const { hash, size } = snapshot
    const { versionId = '', uploadUrl: url } = begun
    const finalPath = finalPathOf(request.path, begun)
    if (!url) throw new Error('No uploadUrl from server')
    const order = { url, path: finalPath, versionId, filePath: snapshot.path, size, ticket: begun }
    // What lies where a conflict copy goes to is no later state of this text.
    const recorded =
      finalPath === request.path && run.metadata.recordBegunUpload(finalPath, versionId)
    const side = { ...run, vaultFS: snapshot.fs }
    await Promise.all([run.channel.upload(side, order), recorded])

    const deviceId = currentDeviceId()
    const commit = { path: finalPath, versionId, hash, size, deviceId, vaultId: DEFAULT_VAULT_ID }
    const committed = await run.ask('commit', commit)
    checkCommit(committed)
    const { syncSeq } = committed
    return { versionId, syncSeq, finalPath, beginUploadResponse: begun, uploaded: snapshot }
  } finally {
    await snapshot.fs.deleteFile(snapshot.path).catch(() => undefined)
  }
}

/** A copy stands still while the user goes on writing. */
async function prepareUploadSnapshot(
  { host, vaultFS, stagingFor }: SyncRun,
  path: string,
): Promise<UploadSnapshot> {
  const snapshotPath = newTransferPath('sync-upload-tmp')
  const { mtimeMs, size: seenSize } = await vaultFS.stat(path)
  const fs = stagingFor(seenSize)
  if (fs !== vaultFS) await fs.writeFile(snapshotPath, await vaultFS.readFile(path))
  else await host.files.copy(vaultFS.vaultPath(path), vaultFS.vaultPath(snapshotPath))
  const hash = await fs.hashFile(snapshotPath)
  const { size } = await fs.stat(snapshotPath)
  return { fs, path: snapshotPath, hash, size, mtimeMs }
}

/** Nobody is in conflict with an earlier upload of their own, of which they never heard again. */
async function beginUpload(
  run: SyncRun,
  request: UploadRequest,
  snapshot: UploadSnapshot,
): Promise<BeginUploadReply> {
  const reply = await requestUpload(run, request, snapshot)
  const { conflict, currentVersionId } = reply
  if (!conflict || !run.metadata.isOwnVersion(request.path, currentVersionId)) return reply
  return requestUpload(run, { ...request, baseVersionId: currentVersionId }, snapshot)
}

async function requestUpload(
  { ask, channel }: SyncRun,
  { path, baseVersionId, intent }: UploadRequest,
  { hash, size }: UploadSnapshot,
): Promise<BeginUploadReply> {
  const { dataProtocol } = channel
  const reply = await ask('begin_upload', {
    path,
    baseHash: hash,
    size,
    privacy: dataProtocol === 'ws',
    vaultId: DEFAULT_VAULT_ID,
    dataProtocol,
    baseVersionId,
    intent,
  })
  if (reply.status === 413) {
    throw new SyncProblemError('Cloud storage quota exceeded', 'account_full')
  }
  if (reply.status !== 200 && reply.status !== 409) {
    throw new Error(refusalText('begin_upload status', reply))
  }
  return reply
}

/** A conflict copy that the next look at the vault would pass over would be lost to the user. */
function finalPathOf(path: string, { conflict, conflictPath = '' }: BeginUploadReply): string {
  if (!conflict) return path
  if (!isSyncablePath(conflictPath)) throw new Error(`Unusable conflict path: "${conflictPath}"`)
  return conflictPath
}

function checkCommit(reply: CommitReply): void {
  const { status, code } = reply
  if (status === 409 && (!code || RETRYABLE_CODES.includes(code))) {
    throw new SyncCommitConflictError(code)
  }
  if (status !== 200) throw new Error(refusalText('commit status', reply))
}
