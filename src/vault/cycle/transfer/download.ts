import type { VaultFileSystem } from '@/vault/files/vault-file-system'
import { DownloadContentError, isRemoteBlobNotFoundError, refusalText } from '@/vault/wire/errors'
import { whileHeardOf } from '@/vault/wire/heard-of'
import { type BeginDownloadReply, DEFAULT_VAULT_ID } from '@/vault/wire/messages'
import {
  assertValidDownloadBody,
  resolveExpectedDownloadSize,
  shouldTreatBlobProbeAsPresent,
} from '../rules/content-rules'
import type { RemoteVersion } from '../rules/file-rules'
import type { SyncRun } from '../run'
import { newTransferPath } from './transfer-files'

/** Hardly a note is longer. What comes with a reply must arrive in the time that a reply has. */
const SHORT_BYTES = 64 * 1024

/** Content that has arrived, ready to take its place. */
export interface StagedFile {
  fs: VaultFileSystem
  path: string
  hash: string
  size: number
}

export function downloadVersion(
  run: SyncRun,
  path: string,
  version: RemoteVersion,
): Promise<StagedFile> {
  return run.inTurn(() => receiveVersion(run, path, version))
}

async function receiveVersion(
  run: SyncRun,
  path: string,
  version: RemoteVersion,
): Promise<StagedFile> {
  const { versionId } = version
  // Of a phone, the system itself puts contents on the disk.
  const canBring = run.channel.dataProtocol === 'http' && !run.host.transfer
  const reply = await beginDownload(run, path, versionId, canBring ? SHORT_BYTES : 0)
  if (reply.status !== 200) throw new Error(refusalText('begin_download status', reply))
  const { downloadUrl: url } = reply
  if (!url) throw new Error('No downloadUrl from server')
  console.info(`[sync] begin_download success for ${path}`)

  const stagingPath = newTransferPath('sync-tmp')
  const expectedSize = reply.size ?? version.size
  const fs = run.stagingFor(expectedSize)
  try {
    const order = { url, path, versionId, filePath: stagingPath, ticket: reply }
    if (reply.content) await fs.writeFile(stagingPath, reply.content.bytes)
    else await run.channel.download({ ...run, vaultFS: fs }, order)
    const { size } = await fs.stat(stagingPath)
    const expectedHash = reply.hash ?? version.hash
    assertValidDownloadBody(path, size, expectedSize, expectedHash)
    const hash = reply.content?.hash ?? (await fs.hashFile(stagingPath))
    if (expectedHash && expectedHash !== hash) {
      throw new DownloadContentError(`HTTP download hash mismatch for ${path}`)
    }
    return { fs, path: stagingPath, hash, size }
  } catch (error) {
    await fs.deleteFile(stagingPath).catch(() => undefined)
    throw error
  }
}

export function beginDownload(
  { ask, channel }: SyncRun,
  path: string,
  versionId: string,
  bringUpTo?: number,
): Promise<BeginDownloadReply> {
  const { dataProtocol } = channel
  const privacy = dataProtocol === 'ws'
  const request = { path, versionId, privacy, vaultId: DEFAULT_VAULT_ID, dataProtocol }
  return ask('begin_download', request, bringUpTo)
}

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
  if (!downloadUrl) return run.channel.dataProtocol === 'ws' ? 'ok' : 'error'
  const expectedSize = resolveExpectedDownloadSize({ beginSize: size, beginHash: hash })
  if (expectedSize === 0) return 'ok'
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
  return answer.status
}
