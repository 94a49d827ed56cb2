import { isSuccessStatus } from '@/api/http/http-result'
import type { UploadAnswer } from '@/platform/files/file-transfer'
import { requestError } from './errors'
import { PHONE_LIMIT_MS, whileHeardOf } from './heard-of'
import type { FileTransferOrder, TransferChannel, TransferSide } from './transfer-channel'

const EMPTY_CONTENT_MD5 = 'd41d8cd98f00b204e9800998ecf8427e'

/** Whole files to and from URLs that are themselves the right to the transfer. */
export const httpChannel: TransferChannel = {
  dataProtocol: 'http',
  upload: performHttpUpload,
  download: performHttpDownload,
}

async function performHttpUpload(
  side: TransferSide,
  { url, filePath, size, ticket }: FileTransferOrder,
): Promise<void> {
  const answer = await whileHeardOf(side, (watch) => {
    // iPhones tell of an upload only when it has ended.
    if (side.host.transfer) watch.onProgress(PHONE_LIMIT_MS)
    return side.vaultFS.uploadFileToUrl(filePath, url, ticket.requiredHeaders, watch)
  })
  assertUploadStored(answer, size)
}

/** Some stores answer well although no byte of the body has reached them. */
function assertUploadStored({ status, headers }: UploadAnswer, size: number | undefined): void {
  if (!isSuccessStatus(status)) throw requestError(`HTTP upload failed: ${status}`, status)
  const [, etag = ''] = Object.entries(headers).find(([name]) => /^etag$/i.test(name)) ?? []
  const isEmptyStored = etag.replaceAll('"', '').trim().toLowerCase() === EMPTY_CONTENT_MD5
  if (size && isEmptyStored) {
    throw new Error(
      'HTTP upload failed: object store stored an empty body (ETag is empty MD5). Not committing version.',
    )
  }
  console.info(`[sync] native/disk PUT ok status=${status} etag=${etag} bytes=${size}`)
}

async function performHttpDownload(
  side: TransferSide,
  { url, path, filePath, ticket }: FileTransferOrder,
): Promise<void> {
  try {
    await whileHeardOf(side, (watch) =>
      side.vaultFS.downloadUrlToFile(filePath, url, ticket.requiredHeaders, watch),
    )
  } catch (error) {
    console.error(`[sync] disk download failed for ${path}:`, error)
    throw error
  }
}
