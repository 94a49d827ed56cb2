import { concatBytes } from '@noble/hashes/utils.js'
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

/** For whoever gives up a transfer that gets no further. */
export interface TransferWatch {
  signal?: AbortSignal
  onProgress?(): void
}

export async function downloadFile(
  host: TransferHost,
  path: string,
  url: string,
  headers: Record<string, string>,
  { signal, onProgress }: TransferWatch = {},
): Promise<void> {
  const byPhone = await tryPhone(host, 'download', (transfer) =>
    transfer.download(url, path, headers, () => onProgress?.()).then(() => true),
  )
  if (byPhone) return
  const response = await (host.fetch ?? fetch)(url, { headers, signal })
  if (!response.ok) {
    throw downloadRefused(response.status, await response.text().catch(() => ''))
  }
  await host.files.write(path, await readBody(response, onProgress))
}

export async function readBody(
  response: Response,
  onProgress?: () => void,
): Promise<Uint8Array<ArrayBuffer>> {
  // Whole in one go where nobody needs to hear of its progress.
  if (!response.body || lengthOf(response) <= SHORT_BYTES) {
    return new Uint8Array(await response.arrayBuffer())
  }
  const chunks: Uint8Array<ArrayBuffer>[] = []
  const reader = response.body.getReader()
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    chunks.push(part.value)
    onProgress?.()
  }
  return concatBytes(...chunks)
}

const lengthOf = ({ headers }: Response) =>
  Number(headers.get('Content-Length') ?? Number.POSITIVE_INFINITY)

export async function uploadFile(
  host: TransferHost,
  path: string,
  url: string,
  extraHeaders: Record<string, string>,
  watch: TransferWatch = {},
): Promise<UploadAnswer> {
  const headers = { 'Content-Type': 'application/octet-stream', ...extraHeaders }
  const byPhone = await tryPhone(host, 'upload', (transfer) =>
    transfer.upload(path, url, headers, () => watch.onProgress?.()),
  )
  if (byPhone) return byPhone
  const body = await host.files.read(path)
  // `fetch` doesn't tell how far a body has gone.
  if (body.length > SHORT_BYTES && 'XMLHttpRequest' in globalThis) {
    return putWithProgress(url, headers, body, watch)
  }
  const { signal } = watch
  const response = await (host.fetch ?? fetch)(url, { method: 'PUT', headers, body, signal })
  return { status: response.status, headers: { ETag: response.headers.get('ETag') ?? '' } }
}

/** Below this, a transfer is over before anybody asks how far it has come. */
const SHORT_BYTES = 256 * 1024

function putWithProgress(
  url: string,
  headers: Record<string, string>,
  body: Uint8Array<ArrayBuffer>,
  { signal, onProgress }: TransferWatch,
): Promise<UploadAnswer> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest()
    request.open('PUT', url)
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
    if (onProgress) request.upload.onprogress = () => onProgress()
    request.onload = () => {
      const ETag = request.getResponseHeader('ETag') ?? ''
      resolve({ status: request.status, headers: { ETag } })
    }
    request.onerror = () => reject(new TypeError('Failed to fetch'))
    request.onabort = () => reject(signal?.reason)
    signal?.addEventListener('abort', () => request.abort())
    request.send(body)
  })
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
