import { asText, finiteNumber, type JsonObject } from '@/foundation/values/json-values'
import {
  canonicalPathFromConflictPath,
  isSyncablePath,
  SYNC_CONFLICT_MARKER,
} from '@/vault/cycle/path-rules'
import type { StorageUsage } from '@/vault/status/storage-usage'
import type {
  BeginDownloadReply,
  BeginUploadReply,
  CommitReply,
  DeleteReply,
  SyncOp,
  SyncReply,
  SyncStateReply,
  TransferTicket,
} from '@/vault/wire/messages'
import {
  changeRow,
  liveRows,
  rowAt,
  type StoredContent,
  type VaultRecord,
  type VaultRow,
} from './vault-record'

const MAX_PAGE = 1000
const MAX_PATH_LENGTH = 1000
const UPLOAD_LIFETIME_MS = 60 * 60 * 1000

/** What the rules need from around them. */
export interface SyncWorld {
  now(): number
  /** A text that never comes twice, without dots. */
  newId(): string
  totalBytes: number
  maxFileBytes: number
  /** Where a client sends or fetches the content of a version. */
  transferOf(versionId: string, protocol: string | undefined): { url: string } & TransferTicket
}

type Rule = (vault: VaultRecord, request: JsonObject, world: SyncWorld) => SyncReply

const RULES: Record<SyncOp, Rule> = {
  sync_state: readChanges,
  begin_upload: beginUpload,
  commit: commitUpload,
  begin_download: beginDownload,
  delete: deleteFile,
}

/** Answers one request of the control channel and changes the vault accordingly. */
export function answerSyncRequest(
  vault: VaultRecord,
  request: JsonObject,
  world: SyncWorld,
): SyncReply {
  const rule = RULES[request.op as SyncOp]
  return rule?.(vault, request, world) ?? refuse(400, `Unknown request: ${request.op}`)
}

export function storageOf(vault: VaultRecord, world: SyncWorld): StorageUsage {
  const files = liveRows(vault)
  const usedBytes = files.reduce((sum, row) => sum + row.size, 0)
  const { totalBytes, maxFileBytes } = world
  return {
    tier: 'local',
    usedBytes,
    totalBytes,
    freeBytes: Math.max(0, totalBytes - usedBytes),
    usagePercent: (usedBytes / totalBytes) * 100,
    fileCount: files.length,
    vaultCount: 1,
    maxSyncFileBytes: maxFileBytes,
  }
}

function readChanges(vault: VaultRecord, request: JsonObject, world: SyncWorld): SyncStateReply {
  const since = finiteNumber(request.since) ?? 0
  const limit = Math.min(finiteNumber(request.limit) ?? MAX_PAGE, MAX_PAGE)
  const changes = Object.values(vault.rows)
    .filter((row) => row.syncSeq > since)
    .sort((a, b) => a.syncSeq - b.syncSeq)
    .slice(0, limit)
  return {
    status: 200,
    changes,
    syncSeq: vault.seq,
    storage: storageOf(vault, world),
    // Ends whatever was forbidden before.
    syncPolicy: { level: 'ok' },
  }
}

function beginUpload(vault: VaultRecord, request: JsonObject, world: SyncWorld): BeginUploadReply {
  const path = asText(request.path) ?? ''
  const size = finiteNumber(request.size) ?? 0
  if (!isAcceptedPath(path)) return refuse(400, 'The server does not take files of this name.')
  const storage = storageOf(vault, world)
  const row = rowAt(vault, path)
  const replacedBytes = row && !row.deleted ? row.size : 0
  if (size > world.maxFileBytes) return refuse(413, 'The file is too large.')
  if (storage.usedBytes - replacedBytes + size > world.totalBytes) {
    return refuse(413, 'The storage of this account is full.')
  }

  const conflict = findConflict(row, request)
  const target = conflict ? conflictPathFor(vault, path, request, world) : path
  const versionId = world.newId()
  vault.uploads[versionId] = {
    path: target,
    rowSeq: rowAt(vault, target)?.syncSeq ?? 0,
    expiresAt: world.now() + UPLOAD_LIFETIME_MS,
  }
  const { url, ...transfer } = world.transferOf(versionId, asText(request.dataProtocol))
  return {
    status: conflict ? 409 : 200,
    versionId,
    uploadUrl: url,
    ...transfer,
    storage,
    ...(conflict && { conflict: true, conflictPath: target, ...conflict }),
  }
}

/** Nobody's text is replaced by one that was written without knowing it. */
function findConflict(
  row: VaultRow | undefined,
  request: JsonObject,
): Partial<BeginUploadReply> | undefined {
  const base = asText(request.baseVersionId)
  if (!row || row.versionId === base) return undefined
  if (row.deleted) return base ? { canonicalDeleted: true, conflictReason: EDITED } : undefined
  if (row.hash === request.baseHash) return undefined
  const isPromotion = request.intent === 'replace_canonical'
  return {
    currentVersionId: row.versionId,
    conflictReason: isPromotion ? 'canonical_changed_since_promote' : EDITED,
  }
}

const EDITED = 'concurrent_edit'

/** An upload that is tried again finds the copy that its first try has made. */
function conflictPathFor(
  vault: VaultRecord,
  path: string,
  request: JsonObject,
  world: SyncWorld,
): string {
  const earlier = liveRows(vault).find(
    (row) => row.hash === request.baseHash && canonicalPathFromConflictPath(row.path) === path,
  )
  if (earlier) return earlier.path
  const tag = SYNC_CONFLICT_MARKER + world.newId().slice(0, 8)
  return path.replace(/(\.[^./]*)?$/, (extension) => tag + extension)
}

/** Takes note of the content that came for an open upload; says whether there is one. */
export function acceptContent(
  vault: VaultRecord,
  versionId: string,
  content: StoredContent,
): boolean {
  if (!vault.uploads[versionId]) return false
  vault.contents[versionId] = content
  return true
}

function commitUpload(vault: VaultRecord, request: JsonObject, world: SyncWorld): CommitReply {
  const versionId = asText(request.versionId) ?? ''
  const upload = vault.uploads[versionId]
  const content = vault.contents[versionId]
  if (!upload || upload.path !== request.path) return conflictWith('UPLOAD_TICKET_INVALID')
  if (upload.expiresAt < world.now()) return conflictWith('UPLOAD_TICKET_EXPIRED')
  if (!content || content.hash !== request.hash || content.size !== request.size) {
    return conflictWith('BLOB_MISSING')
  }
  const rowSeq = rowAt(vault, upload.path)?.syncSeq ?? 0
  if (rowSeq !== upload.rowSeq) return conflictWith('COMMIT_CONFLICT')
  delete vault.uploads[versionId]
  const row = { path: upload.path, versionId, ...content, deleted: false }
  return { status: 200, syncSeq: changeRow(vault, row) }
}

function beginDownload(
  vault: VaultRecord,
  request: JsonObject,
  world: SyncWorld,
): BeginDownloadReply {
  const versionId = asText(request.versionId) ?? ''
  const content = vault.contents[versionId]
  if (!content) return refuse(404, 'The server no longer has this version.')
  const { url, ...transfer } = world.transferOf(versionId, asText(request.dataProtocol))
  return {
    status: 200,
    downloadUrl: url,
    ...content,
    ...transfer,
    storage: storageOf(vault, world),
  }
}

function deleteFile(vault: VaultRecord, request: JsonObject): DeleteReply {
  const row = rowAt(vault, asText(request.path) ?? '')
  if (!row || row.deleted) return { status: 200, syncSeq: vault.seq }
  if (row.versionId !== request.baseVersionId) {
    return { ...refuse(409, 'The file has changed.'), currentVersionId: row.versionId }
  }
  return { status: 200, syncSeq: changeRow(vault, { ...row, deleted: true }) }
}

function isAcceptedPath(path: string): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what it looks for.
  return isSyncablePath(path) && path.length <= MAX_PATH_LENGTH && !/[\u0000-\u001f\\]/.test(path)
}

const refuse = (status: number, error: string): SyncReply => ({ status, error })
const conflictWith = (code: string): SyncReply => ({ status: 409, code })
