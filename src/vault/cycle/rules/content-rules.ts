import { DownloadContentError } from '@/vault/wire/errors'
import type { BeginUploadReply, RemoteChange } from '@/vault/wire/messages'

/** The size limit of a synced file while the server names none. */
export const DEFAULT_MAX_SYNC_FILE_SIZE_BYTES = 20 * 1024 * 1024

export const EMPTY_CONTENT_SHA256 =
  'e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855'

/** A local file as the last look at the vault found it. */
export interface LocalFileState {
  hash: string
  size: number
  mtimeMs: number
}

export function isEmptyContentHash(hash: string | undefined): boolean {
  return !hash || hash === EMPTY_CONTENT_SHA256
}

/** An empty file over a full one is more likely an accident than an edit. */
export function shouldDownloadInsteadOfUploadingEmptyLocal(
  localSize: number | undefined,
  remoteSize: number | undefined,
): boolean {
  return (localSize ?? 0) === 0 && (remoteSize ?? 0) > 0
}

export function isIdenticalEmptyBlobPair(
  local: Pick<LocalFileState, 'hash' | 'size'>,
  remote: RemoteChange | undefined,
): boolean {
  if (!remote || remote.deleted) return false
  const isLocalEmpty = local.size === 0 && isEmptyContentHash(local.hash)
  return isLocalEmpty && (remote.size ?? 0) === 0 && isEmptyContentHash(remote.hash)
}

export function localContentMatchesRemote(
  local: Pick<LocalFileState, 'hash'>,
  remote: RemoteChange | undefined,
): boolean {
  return remote !== undefined && !remote.deleted && remote.hash === local.hash
}

export function resolveMaxSyncFileBytes(
  storage: { maxSyncFileBytes?: number } | null | undefined,
): number {
  const limit = storage?.maxSyncFileBytes
  if (limit === undefined || !Number.isFinite(limit) || limit <= 0) {
    return DEFAULT_MAX_SYNC_FILE_SIZE_BYTES
  }
  return Math.floor(limit)
}

export function isAutoSyncableFileSize(
  size: number,
  limit = DEFAULT_MAX_SYNC_FILE_SIZE_BYTES,
): boolean {
  return size <= limit
}

export function resolveExpectedDownloadSize({
  beginSize,
  beginHash,
  contentLengthHeader,
}: {
  beginSize?: number
  beginHash?: string
  contentLengthHeader?: string | null
}): number | undefined {
  if (beginSize !== undefined) return beginSize
  if (beginHash === EMPTY_CONTENT_SHA256) return 0
  const length = contentLengthHeader ? Number(contentLengthHeader) : Number.NaN
  return Number.isFinite(length) ? length : undefined
}

/** Fails when a download brought less or more than the server announced. */
export function assertValidDownloadBody(
  path: string,
  body: { byteLength: number } | number | undefined,
  beginSize?: number,
  beginHash?: string,
): void {
  const received = typeof body === 'number' ? body : (body?.byteLength ?? 0)
  const expected = resolveExpectedDownloadSize({ beginSize, beginHash })
  if (received === 0 && expected !== 0) {
    const hint = expected === undefined ? '' : ` (expected ${expected} bytes)`
    throw new DownloadContentError(`HTTP download returned empty body for ${path}${hint}`)
  }
  if (expected && received !== expected) {
    throw new DownloadContentError(
      `HTTP download size mismatch for ${path}: got ${received}, expected ${expected}`,
    )
  }
}

/** Reads the answer to a request for the first byte of a stored file. */
export function shouldTreatBlobProbeAsPresent(
  status: number,
  expectedSize: number | undefined,
): boolean {
  const isSuccess = status >= 200 && status < 300
  return expectedSize === 0 ? isSuccess : isSuccess || status === 416
}

export function isCanonicalDeletedConflictResponse(
  reply: Pick<BeginUploadReply, 'canonicalDeleted'>,
): boolean {
  return reply.canonicalDeleted === true
}
