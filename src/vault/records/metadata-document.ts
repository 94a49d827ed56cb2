import { asPlainObject, finiteNumber, isRecord, parseJson } from '@/foundation/values/json-values'
import { DEFAULT_VAULT_ID } from '../wire/messages'

/** The state in which a path was last synced. */
export interface SyncFileState {
  /** SHA-256 of the content; empty when the entry was made without content. */
  hash: string
  size: number
  /** The local file's time when it held that content. */
  mtimeMs: number
  /** The server's version of that content; empty when there is none. */
  versionId: string
  /** The path is gone, or is to be uploaded afresh. */
  deleted: boolean
  /** The server has lost the content of this version. */
  remoteMissing: boolean
  remoteMissingAt?: number
  /** The server is known to hold the content of this version. */
  blobVerified: boolean
  /** The server has not been told of the deletion yet. */
  pendingRemoteDelete?: boolean
  /** The user chose this text over the server's: the next upload says so. */
  replaceCanonical?: boolean
  /** The number that the server gave to the change that made this version. */
  syncSeq?: number
  /** Marks of versions that were here before this one, the latest last. */
  earlierVersions?: string[]
}

/** A run of failures in private mode. */
export interface PrivateSyncFailure {
  failedAt: number
  lastAttemptAt: number
}

const MAX_EARLIER_VERSIONS = 50

/** The end of an id is what tells it from others. */
const markOf = (versionId: string) => versionId.slice(-12)

export function isEarlierVersion(file: SyncFileState | undefined, versionId?: string): boolean {
  // A server that has been given an older state makes an earlier version the newest again.
  if (versionId === undefined || versionId === file?.versionId) return false
  return file?.earlierVersions?.includes(markOf(versionId)) === true
}

/** The marks of a file that has come to another version. */
export function earlierVersionsOf(
  known: Pick<SyncFileState, 'earlierVersions'>,
  replaced: readonly string[],
): string[] | undefined {
  const marks = new Set([...(known.earlierVersions ?? []), ...replaced.map(markOf)])
  return marks.size ? [...marks].slice(-MAX_EARLIER_VERSIONS) : undefined
}

export interface SyncMetadataDocument {
  vaults: Record<string, VaultSyncMetadata>
}

export interface VaultSyncMetadata {
  /** Up to where the server's change feed has been carried out here. */
  syncSeq: number
  files: Record<string, SyncFileState>
  /** The run of the server that this is about. */
  origin?: string
  /** By run of the server: the number of the last change that it told of. */
  heard?: Record<string, number>
  /** The server has been given an older state than it had, and not all is settled since. */
  isServerSetBack?: boolean
  /** The account took these notes over: another one may have synced them. */
  isOriginOpen?: boolean
  privateFailure?: PrivateSyncFailure
}

export function newVaultMetadata(): VaultSyncMetadata {
  return { syncSeq: 0, files: asPathMap({}) }
}

/** What is damaged in it counts as unknown: the sync finds it out again. */
export function parseMetadataDocument(text: string | null): SyncMetadataDocument | undefined {
  const document = parseObject(text)
  if (!isRecord(document?.vaults)) return undefined
  const vaults: SyncMetadataDocument['vaults'] = {}
  for (const [id, vault] of Object.entries(document.vaults)) {
    if (isRecord(vault)) vaults[id] = readVaultMetadata(vault)
  }
  return { vaults }
}

function readVaultMetadata(vault: Partial<VaultSyncMetadata>): VaultSyncMetadata {
  const files = asPathMap(vault.files ?? {})
  for (const path in files) if (!isRecord(files[path])) delete files[path]
  return { ...vault, syncSeq: finiteNumber(vault.syncSeq) ?? 0, files }
}

export function countFileEntries(text: string | null): number {
  return Object.keys(defaultVaultOf(text)?.files ?? {}).length
}

/** Of two documents that earlier builds left behind, the one that knows more. */
export function pickRicherMetadataPayload(
  first: string | null,
  second: string | null,
): string | null {
  if (first === null || second === null) return first ?? second
  const [firstVault, secondVault] = [defaultVaultOf(first), defaultVaultOf(second)]
  if (!firstVault || !secondVault) return firstVault ? first : second
  const [firstCount, secondCount] = [countFileEntries(first), countFileEntries(second)]
  const isSecondAhead = (secondVault.syncSeq ?? 0) > (firstVault.syncSeq ?? 0)
  return secondCount > firstCount || (firstCount === 0 && isSecondAhead) ? second : first
}

/** Without a prototype, a note may be called "constructor". */
function asPathMap(files: Record<string, SyncFileState>): Record<string, SyncFileState> {
  return Object.assign(Object.create(null), files)
}

/** Undefined when the text is no JSON object. */
function defaultVaultOf(text: string | null): Partial<VaultSyncMetadata> | undefined {
  const document = parseObject(text)
  if (!document) return undefined
  const vault = isRecord(document.vaults) ? document.vaults[DEFAULT_VAULT_ID] : undefined
  return isRecord(vault) ? vault : {}
}

const parseObject = (text: string | null) => asPlainObject(parseJson(text ?? ''))
