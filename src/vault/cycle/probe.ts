import { untilAborted } from '@/foundation/async/until-aborted'
import { isRemoteBlobNotFoundError } from '../wire/errors'
import type { BeginDownloadReply } from '../wire/messages'
import { beginDownload } from './download'
import { resolveExpectedDownloadSize, shouldTreatBlobProbeAsPresent } from './rules'
import type { SyncRun } from './run'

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
  const status = await untilAborted(statusOf(run, downloadUrl, headers), run.signal)
  if (GONE.includes(status)) return 'missing'
  return shouldTreatBlobProbeAsPresent(status, expectedSize) ? 'ok' : 'error'
}

async function statusOf(
  { host, signal }: SyncRun,
  url: string,
  headers: Record<string, string>,
): Promise<number> {
  const answer = host.http
    ? await host.http.request({ url, method: 'GET', headers })
    : await host.fetch(url, { headers, signal })
  return answer.status
}
