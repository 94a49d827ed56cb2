/*
 * Decides how the server answers each kind of sync request, and changes the vault's record to
 * match. `answerSyncRequest` picks the rule by the request's `op`, and refusals come back as
 * replies with a status instead of being thrown. An upload takes two requests: `beginUpload`
 * settles the path, checks the room and leaves a ticket in `vault.uploads`, and `commitUpload`
 * makes the content the current version only if the path's row has not changed in between. The
 * content itself must have reached `vault.contents` before the commit. Rows of deleted files stay,
 * because later conflict checks compare against them.
 */
import { asText, finiteNumber, isRecord, type JsonObject } from '@/foundation/values/json-values'
import { isSyncablePath, SYNC_CONFLICT_MARKER } from '@/vault/cycle/rules/path-rules'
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
import type { VaultRecord, VaultRow } from './vault-record'

/**
 * Caps the client's `limit` too, so a larger one still gets at most this many rows.
 */
const MAX_PAGE = 1000
export const MAX_PATH_LENGTH = 1000
/** Of each name in a path: disks take no longer ones. */
export const MAX_NAME_BYTES = 255
const UPLOAD_LIFETIME_MS = 60 * 60 * 1000

/** What the rules need from around them. */
export interface SyncWorld {
  /**
   * In milliseconds, as `UPLOAD_LIFETIME_MS` is added to it.
   */
  now(): number
  /** A text that never comes twice, without dots. */
  newId(): string
  totalBytes: number
  maxFileBytes: number
  /** Where a client sends or fetches the content of a version. */
  transferOf(versionId: string, protocol: string | undefined): { url: string } & TransferTicket
}

type Rule = (vault: VaultRecord, request: JsonObject, world: SyncWorld) => SyncReply

/**
 * The `Record` type makes the compiler demand a rule for every `SyncOp`.
 */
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
  vault.recordRun()
  const rule = RULES[request.op as SyncOp]
  const reply = rule?.(vault, request, world) ?? refuse(400, `Unknown request: ${request.op}`)
  // Refusals carry the run as well. `heard` in a `sync_state` request is keyed by such runs.
  return { ...reply, origin: vault.run }
}

/**
 * `freeBytes` stops at 0 while `usagePercent` may pass 100: 120 bytes used of 100 give 0 free and
 * 120 percent.
 */
export function storageOf(vault: VaultRecord, world: SyncWorld): StorageUsage {
  const { usedBytes, fileCount } = vault.totals
  const { totalBytes, maxFileBytes } = world
  return {
    tier: 'local',
    usedBytes,
    totalBytes,
    freeBytes: Math.max(0, totalBytes - usedBytes),
    usagePercent: (usedBytes / totalBytes) * 100,
    fileCount,
    vaultCount: 1,
    maxSyncFileBytes: maxFileBytes,
  }
}

function readChanges(vault: VaultRecord, request: JsonObject, world: SyncWorld): SyncStateReply {
  const since = finiteNumber(request.since) ?? 0
  const limit = Math.min(finiteNumber(request.limit) ?? MAX_PAGE, MAX_PAGE)
  const changes: VaultRow[] = []
  for (const row of vault.rowsAfter(since)) {
    if (changes.length >= limit) break
    changes.push(row)
  }
  // `syncSeq` is the number of the whole vault, not of the last row on this page. With 3 changes
  // and a limit of 1, the reply holds one row and still says 3.
  return {
    status: 200,
    changes,
    syncSeq: vault.totals.seq,
    keptSeq: findKeptSeq(vault, request.heard),
    storage: storageOf(vault, world),
    // Ends whatever was forbidden before.
    syncPolicy: { level: 'ok' },
  }
}

/** `heard` holds, by run of the server, the number of the last change that a device knows of. */
function findKeptSeq(vault: VaultRecord, heard: unknown): number | undefined {
  // Keeps the runs of which the device has heard more than the vault still knows, and returns the
  // lowest point up to which both agree. With `heard` at 9 for one run and 4 for another, and last
  // changes of 6 and 4, only the first is behind and the result is 6. It is undefined when no run
  // is behind.
  const kept = Object.entries(isRecord(heard) ? heard : {})
    .map(([run, seq]) => ({ seq: finiteNumber(seq) ?? 0, last: vault.lastChangeOf(run) }))
    .filter(({ seq, last }) => last < seq)
  return kept.length > 0 ? Math.min(...kept.map(({ last }) => last)) : undefined
}

function beginUpload(vault: VaultRecord, request: JsonObject, world: SyncWorld): BeginUploadReply {
  const path = asText(request.path) ?? ''
  const size = finiteNumber(request.size) ?? 0
  if (!isAcceptedPath(path)) return refuse(400, 'The server does not take files of this name.')
  if (size > world.maxFileBytes) return refuse(413, 'The file is too large.')

  const conflict = findConflict(vault.rowAt(path), request)
  // From here on everything concerns `target`. In a conflict that is the copy's path, so the note
  // itself stays untouched and its bytes are not counted as freed.
  const target = conflict ? conflictPathFor(vault, path, request, world) : path
  const replaced = vault.rowAt(target)
  // A deleted row still has a size, but its bytes are not in use and must not be subtracted.
  const replacedBytes = replaced && !replaced.deleted ? replaced.size : 0
  const storage = storageOf(vault, world)
  if (storage.usedBytes - replacedBytes + size > world.totalBytes) {
    return refuse(413, 'The storage of this account is full.')
  }

  const versionId = world.newId()
  // `rowSeq` notes the state of the path for the commit to compare, with 0 for a path that has no
  // row. `conflictWith` lets the commit remember which note the copy belongs to.
  vault.uploads.put(versionId, {
    path: target,
    rowSeq: replaced?.syncSeq ?? 0,
    expiresAt: world.now() + UPLOAD_LIFETIME_MS,
    ...(conflict && { conflictWith: path }),
  })
  vault.letPass({ path: target, versionId })
  const { url, ...transfer } = world.transferOf(versionId, asText(request.dataProtocol))
  // A 409 here still brings a version and an upload address, so the client can send its text as
  // the conflict copy.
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
  // No row means nothing to lose, and an equal version means that the client has seen the current
  // text.
  if (!row || row.versionId === base) return undefined
  // A deletion is a conflict only for a client that names another version than the deleted one;
  // without a base the path is free for a new note.
  if (row.deleted) return base ? { canonicalDeleted: true, conflictReason: EDITED } : undefined
  // The text being sent is the one already stored.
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
  const hash = asText(request.baseHash) ?? ''
  const earlier = vault.rowAt(vault.conflictCopies.get(conflictKey(path, hash)) ?? '')
  // The earlier copy is reused only while it still holds this very text. If it was edited or
  // deleted since, a fresh name keeps that change intact.
  if (earlier && !earlier.deleted && earlier.hash === hash) return earlier.path
  return nameConflictCopy(path, world.newId())
}

/**
 * A hex hash has no slash, so the first slash always ends the hash, whatever the path contains.
 */
const conflictKey = (path: string, hash: string) => `${hash}/${path}`

/** The note's name with a tag of its own before the ending, no longer than file systems take names. */
export function nameConflictCopy(path: string, id: string): string {
  const tag = SYNC_CONFLICT_MARKER + id.slice(0, 8)
  const folder = path.slice(0, path.lastIndexOf('/') + 1)
  // Splits at the last dot: `a.tar.gz` gives `a.tar` and `.gz`. An ending of more than 20
  // characters after the dot stays in the stem, where it can be shortened.
  const [, stem = '', ending = ''] = /^(.*?)(\.[^.]{0,20})?$/s.exec(path.slice(folder.length)) ?? []
  // Spreading splits by code point, so shortening never cuts a surrogate pair in half.
  const letters = [...stem]
  const name = () => letters.join('') + tag + ending
  // Measured in bytes, since one letter can take up to four in UTF-8. Only the stem shrinks, down
  // to one letter at the least; tag and ending stay whole.
  while (letters.length > 1 && Buffer.byteLength(name()) > MAX_NAME_BYTES) letters.pop()
  return folder + name()
}

function commitUpload(vault: VaultRecord, request: JsonObject, world: SyncWorld): CommitReply {
  const versionId = asText(request.versionId) ?? ''
  const upload = vault.uploads.get(versionId)
  const content = vault.contents.get(versionId)
  // For a conflict the request must name the copy's path, as the ticket does.
  if (!upload || upload.path !== request.path) return conflictWith('UPLOAD_TICKET_INVALID')
  if (upload.expiresAt < world.now()) return conflictWith('UPLOAD_TICKET_EXPIRED')
  if (!content || content.hash !== request.hash || content.size !== request.size) {
    return conflictWith('BLOB_MISSING')
  }
  const rowSeq = vault.rowAt(upload.path)?.syncSeq ?? 0
  // Any change of the path since the upload began stops the commit, a deletion included. The
  // ticket stays in place when a commit is refused.
  if (rowSeq !== upload.rowSeq) return conflictWith('COMMIT_CONFLICT')
  // A ticket serves one commit; repeating a successful one gets `UPLOAD_TICKET_INVALID`.
  vault.uploads.remove(versionId)
  if (upload.conflictWith !== undefined) {
    // Noted only now, so that a retry is never pointed to a copy that was begun but not finished.
    vault.conflictCopies.put(conflictKey(upload.conflictWith, content.hash), upload.path)
  }
  const row = { path: upload.path, versionId, ...content, deleted: false }
  return { status: 200, syncSeq: vault.changeRow(row) }
}

function beginDownload(
  vault: VaultRecord,
  request: JsonObject,
  world: SyncWorld,
): BeginDownloadReply {
  const versionId = asText(request.versionId) ?? ''
  // Looked up by version, not by path, so a replaced text can be fetched for as long as its
  // content is kept.
  const content = vault.contents.get(versionId)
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
  const row = vault.rowAt(asText(request.path) ?? '')
  // Deleting what is not there succeeds and records no change, so a client may repeat the request.
  if (!row || row.deleted) return { status: 200, syncSeq: vault.totals.seq }
  if (row.versionId !== request.baseVersionId) {
    return { ...refuse(409, 'The file has changed.'), currentVersionId: row.versionId }
  }
  // The row keeps its version and hash, by which `findConflict` later tells whether a client knew
  // the deleted text.
  return { status: 200, syncSeq: vault.changeRow({ ...row, deleted: true }) }
}

/** Half letters are the same to a file system, whichever they are. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what it looks for.
const UNUSABLE = /[\u0000-\u001f\\]|\p{Surrogate}/u

function isAcceptedPath(path: string): boolean {
  return isSyncablePath(path) && path.length <= MAX_PATH_LENGTH && !UNUSABLE.test(path)
}

const refuse = (status: number, error: string): SyncReply => ({ status, error })
/**
 * Failed commits share the status 409, so the code is what tells them apart.
 */
const conflictWith = (code: string): SyncReply => ({ status: 409, code })
