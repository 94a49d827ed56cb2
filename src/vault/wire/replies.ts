import { asBoolean, asList, asText, finiteNumber, isRecord } from '@/foundation/values/json-values'
import { normalizeSyncPolicy } from '../status/facts'
import { normalizeStorageUsage } from '../status/storage-usage'
import type {
  BeginDownloadReply,
  BeginUploadReply,
  CommitReply,
  DeleteReply,
  RemoteChange,
  SyncStateReply,
} from './messages'

export type AnySyncReply = SyncStateReply &
  BeginUploadReply &
  CommitReply &
  BeginDownloadReply &
  DeleteReply

/** Reads the answer to any control request; members of the wrong kind count as absent. */
export function readSyncReply(value: unknown): AnySyncReply {
  const reply = isRecord(value) ? value : {}
  return {
    status: finiteNumber(reply.status),
    code: asText(reply.code),
    error: asText(reply.error),
    message: asText(reply.message),
    syncPolicy: normalizeSyncPolicy(reply.syncPolicy),
    storage: normalizeStorageUsage(reply.storage),
    changes: asList(reply.changes).flatMap(readChange),
    syncSeq: finiteNumber(reply.syncSeq),
    origin: asText(reply.origin),
    keptSeq: finiteNumber(reply.keptSeq),
    uploadUrl: asText(reply.uploadUrl),
    downloadUrl: asText(reply.downloadUrl),
    versionId: asText(reply.versionId),
    size: finiteNumber(reply.size),
    hash: asText(reply.hash),
    conflict: asBoolean(reply.conflict),
    conflictPath: asText(reply.conflictPath),
    conflictReason: asText(reply.conflictReason),
    canonicalDeleted: asBoolean(reply.canonicalDeleted),
    currentVersionId: asText(reply.currentVersionId),
    remoteVersionId: asText(reply.remoteVersionId),
    serverVersionId: asText(reply.serverVersionId),
    requiredHeaders: requiredTransferHeaders(reply.requiredHeaders),
    vaultDbId: reply.vaultDbId,
    tokenPayload: reply.tokenPayload,
  }
}

function readChange(value: unknown): RemoteChange[] {
  if (!isRecord(value) || typeof value.path !== 'string') return []
  return [
    {
      path: value.path,
      versionId: asText(value.versionId),
      hash: asText(value.hash),
      size: finiteNumber(value.size),
      deleted: value.deleted === true,
      syncSeq: finiteNumber(value.syncSeq),
      seq: finiteNumber(value.seq),
    },
  ]
}

function requiredTransferHeaders(value: unknown): Record<string, string> | undefined {
  const headers = Object.entries(isRecord(value) ? value : {}).filter(
    (header): header is [string, string] => typeof header[1] === 'string' && header[1] !== '',
  )
  return headers.length ? Object.fromEntries(headers) : undefined
}
