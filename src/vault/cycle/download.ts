/*
 * Fetches the content of a remote version into a staging file, or probes whether the server still
 * has it. Both begin with the same begin_download request, whose reply carries the address, size
 * and hash that the later steps use. A failed download throws, whereas a failed probe becomes a
 * result, unless the run itself was aborted.
 */
import { DownloadContentError, isRemoteBlobNotFoundError, refusalText } from '../wire/errors'
import { whileHeardOf } from '../wire/heard-of'
import { type BeginDownloadReply, DEFAULT_VAULT_ID } from '../wire/messages'
import {
  assertValidDownloadBody,
  type RemoteVersion,
  resolveExpectedDownloadSize,
  shouldTreatBlobProbeAsPresent,
} from './rules'
import type { SyncRun } from './run'
import { newTransferPath } from './transfer-files'

/** Content that lies beside its note, ready to take its place. */
export interface StagedFile {
  path: string
  hash: string
  size: number
}

/**
 * On success the staged file belongs to the caller, who has to move or delete it; on failure it is
 * deleted here.
 */
export async function downloadVersion(
  run: SyncRun,
  path: string,
  version: RemoteVersion,
): Promise<StagedFile> {
  const { versionId } = version
  const reply = await beginDownload(run, path, versionId)
  if (reply.status !== 200) throw new Error(refusalText('begin_download status', reply))
  const { downloadUrl: url } = reply
  if (!url) throw new Error('No downloadUrl from server')
  console.info(`[sync] begin_download success for ${path}`)

  const stagingPath = newTransferPath('sync-tmp')
  try {
    await run.channel.download(run, { url, path, versionId, filePath: stagingPath, ticket: reply })
    const { size } = await run.vaultFS.stat(stagingPath)
    // The reply goes before the version from the feed. Only null or undefined falls back, so a
    // size of 0 in the reply stands.
    const expectedHash = reply.hash ?? version.hash
    assertValidDownloadBody(path, size, reply.size ?? version.size, expectedHash)
    // Hashed from the file as stored, so the returned hash describes what lies there even when
    // none was expected.
    const hash = await run.vaultFS.hashFile(stagingPath)
    if (expectedHash && expectedHash !== hash) {
      throw new DownloadContentError(`HTTP download hash mismatch for ${path}`)
    }
    return { path: stagingPath, hash, size }
  } catch (error) {
    // A failed clean-up is swallowed, or it would hide the error that caused it.
    await run.vaultFS.deleteFile(stagingPath).catch(() => undefined)
    throw error
  }
}

export function beginDownload(
  { connection, channel, signal }: SyncRun,
  path: string,
  versionId: string,
): Promise<BeginDownloadReply> {
  const { dataProtocol } = channel
  // Privacy follows from the channel, so the two fields of the request cannot contradict each
  // other.
  const privacy = dataProtocol === 'ws'
  const request = { path, versionId, privacy, vaultId: DEFAULT_VAULT_ID, dataProtocol }
  return connection.syncPost('begin_download', request, signal)
}

/**
 * 'error' leaves the question open; it does not mean that the content is lost.
 */
type BlobProbeResult = 'ok' | 'missing' | 'error'

const GONE = [404, 410]

/** Finds out, without fetching it, whether the server still has the content of a version. */
export async function probeRemoteBlob(
  run: SyncRun,
  path: string,
  versionId: string,
): Promise<BlobProbeResult> {
  try {
    const reply = await beginDownload(run, path, versionId)
    const { status = 200, error, message } = reply
    if (GONE.includes(status)) return 'missing'
    if (status !== 200) {
      return isRemoteBlobNotFoundError(error ?? message ?? status) ? 'missing' : 'error'
    }
    return await probeDownloadUrl(run, reply)
  } catch (error) {
    // An aborted run must end here instead of passing for a failed probe.
    run.signal.throwIfAborted()
    if (isRemoteBlobNotFoundError(error)) return 'missing'
    console.warn('[sync] probeRemoteBlob error', path, error)
    return 'error'
  }
}

async function probeDownloadUrl(
  run: SyncRun,
  { downloadUrl, size, hash, requiredHeaders }: BeginDownloadReply,
): Promise<BlobProbeResult> {
  // Over 'ws' the accepted request is answer enough; elsewhere a missing address leaves nothing to
  // ask.
  if (!downloadUrl) return run.channel.dataProtocol === 'ws' ? 'ok' : 'error'
  const expectedSize = resolveExpectedDownloadSize({ beginSize: size, beginHash: hash })
  // An empty file has no first byte that the range below could ask for.
  if (expectedSize === 0) return 'ok'
  // Asks for one byte, the first. The required headers come last and win over a Range of the same
  // spelling.
  const headers = { Range: 'bytes=0-0', ...requiredHeaders }
  const status = await whileHeardOf(run, ({ signal }) =>
    statusOf(run, downloadUrl, headers, signal),
  )
  if (GONE.includes(status)) return 'missing'
  return shouldTreatBlobProbeAsPresent(status, expectedSize) ? 'ok' : 'error'
}

async function statusOf(
  { host }: SyncRun,
  url: string,
  headers: Record<string, string>,
  signal: AbortSignal,
): Promise<number> {
  const answer = host.http
    ? await host.http.request({ url, method: 'GET', headers })
    : await host.fetch(url, { headers, signal })
  // Only the status counts; the body is not read here.
  return answer.status
}
