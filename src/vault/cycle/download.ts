import { DownloadContentError, refusalText } from '../wire/errors'
import { type BeginDownloadReply, DEFAULT_VAULT_ID } from '../wire/messages'
import { assertValidDownloadBody, type RemoteVersion } from './rules'
import type { SyncRun } from './run'

/** Content that lies beside its note, ready to take its place. */
export interface StagedFile {
  path: string
  hash: string
  size: number
}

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

  const stagingPath = `${path}.sync-tmp`
  try {
    await run.channel.download(run, { url, path, versionId, filePath: stagingPath, ticket: reply })
    const { size } = await run.vaultFS.stat(stagingPath)
    const expectedHash = reply.hash ?? version.hash
    assertValidDownloadBody(path, size, reply.size ?? version.size, expectedHash)
    const hash = await run.vaultFS.hashFile(stagingPath)
    if (expectedHash && expectedHash !== hash) {
      throw new DownloadContentError(`HTTP download hash mismatch for ${path}`)
    }
    return { path: stagingPath, hash, size }
  } catch (error) {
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
  const privacy = dataProtocol === 'ws'
  const request = { path, versionId, privacy, vaultId: DEFAULT_VAULT_ID, dataProtocol }
  return connection.syncPost('begin_download', request, signal)
}
