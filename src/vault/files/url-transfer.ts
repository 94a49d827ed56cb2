import {
  downloadRefused,
  type FileTransfer,
  type UploadAnswer,
} from '@/platform/files/file-transfer'
import type { Host } from '@/platform/host'

/** Where files are kept, and how they travel: by the phone's system where there is one. */
export interface TransferHost extends Pick<Host, 'files' | 'transfer'> {
  /** Stands in for the web view's own requests. */
  fetch?: typeof fetch
}

export async function downloadFile(
  host: TransferHost,
  path: string,
  url: string,
  headers: Record<string, string>,
): Promise<void> {
  const byPhone = await tryPhone(host, 'download', (transfer) =>
    transfer.download(url, path, headers).then(() => true),
  )
  if (byPhone) return
  const response = await (host.fetch ?? fetch)(url, { headers })
  if (!response.ok) {
    throw downloadRefused(response.status, await response.text().catch(() => ''))
  }
  await host.files.write(path, new Uint8Array(await response.arrayBuffer()))
}

export async function uploadFile(
  host: TransferHost,
  path: string,
  url: string,
  extraHeaders: Record<string, string>,
): Promise<UploadAnswer> {
  const headers = { 'Content-Type': 'application/octet-stream', ...extraHeaders }
  const byPhone = await tryPhone(host, 'upload', (transfer) => transfer.upload(path, url, headers))
  if (byPhone) return byPhone
  const body = await host.files.read(path)
  const response = await (host.fetch ?? fetch)(url, { method: 'PUT', headers, body })
  return { status: response.status, headers: { ETag: response.headers.get('ETag') ?? '' } }
}

/** Null when there is no phone, or when its build lacks the plugin. */
async function tryPhone<Result>(
  host: TransferHost,
  what: 'download' | 'upload',
  transferBy: (transfer: FileTransfer) => Promise<Result>,
): Promise<Result | null> {
  if (!host.transfer) return null
  try {
    return await transferBy(host.transfer)
  } catch (error) {
    if (!isPluginUnavailableError(error)) throw error
    console.warn(`[vault-fs] FileTransfer unavailable; falling back to fetch ${what}`, error)
    return null
  }
}

function isPluginUnavailableError(error: unknown): boolean {
  return /plugin is not implemented|not implemented on (ios|android)/i.test(String(error))
}
