import { isRecord, nonEmptyTrimmed, oneOf } from '@/foundation/values/json-values'

export type SyncMode = 'none' | 'normal' | 'private'
export type SyncState = 'idle' | 'syncing' | 'paused_cellular' | 'error'

export interface SyncActivity {
  phase: 'scanning' | 'pulling' | 'verifying' | 'deleting' | 'uploading' | 'downloading'
  file?: string
  index: number
  total: number
}

const POLICY_LEVELS = ['ok', 'recommended', 'write_blocked', 'blocked'] as const

/** What the server lets this version of the app do. */
export interface SyncPolicy {
  level: (typeof POLICY_LEVELS)[number]
  title?: string
  message?: string
}

const CONFLICT_REASONS = [
  'concurrent_edit',
  'canonical_changed_since_promote',
  'changed_while_writing',
] as const

export interface SyncConflict {
  /** The note, which now holds the server's text; or the user's, who was just writing in it. */
  path: string
  /** The copy that holds the other one. */
  conflictPath: string
  reason: (typeof CONFLICT_REASONS)[number]
  at: number
}

/** What keeps notes from being synced although the user could do something about it. */
export interface SyncProblem {
  kind: 'too_large' | 'account_full' | 'server_full' | 'name_taken'
  /** The first that it concerns, and how many more there are. */
  file?: string
  others?: number
  /** The most that a file may have. */
  limitBytes?: number
}

export interface SyncStats {
  bytesUploaded: number
  bytesDownloaded: number
  filesUploaded: number
  filesDownloaded: number
  /** Deleted on the server because they were deleted here. */
  filesDeletedLocal: number
  /** Deleted here because they were deleted on the server. */
  filesDeletedRemote: number
  totalSyncCycles: number
  syncFrequencyDesc: string
  sessionStartedAt: string
  lastSyncDurationMs?: number
}

export interface SyncStatus {
  mode: SyncMode
  state: SyncState
  lastError?: string
  /** Also while all else is synced. */
  problem?: SyncProblem
  lastSyncAt?: string
  activity?: SyncActivity
  /** Private sync failed a short while ago, so that automatic cycles wait. */
  privateFailure?: boolean
  policy?: SyncPolicy
  conflicts: SyncConflict[]
  stats: SyncStats
}

const MAX_CONFLICTS = 5

export function normalizeSyncPolicy(value: unknown): SyncPolicy | undefined {
  if (!isRecord(value)) return undefined
  const level = oneOf(value.level, POLICY_LEVELS)
  if (!level) return undefined
  return { level, title: nonEmptyTrimmed(value.title), message: nonEmptyTrimmed(value.message) }
}

export function isSamePolicy(a: SyncPolicy | undefined, b: SyncPolicy | undefined): boolean {
  return (
    (a?.level ?? 'ok') === (b?.level ?? 'ok') &&
    (a?.title ?? '') === (b?.title ?? '') &&
    (a?.message ?? '') === (b?.message ?? '')
  )
}

export function policyAllowsWrites(policy: SyncPolicy | undefined): boolean {
  return policy?.level !== 'write_blocked' && policy?.level !== 'blocked'
}

export function conflictReasonOf(value: unknown): SyncConflict['reason'] {
  return oneOf(value, CONFLICT_REASONS) ?? 'concurrent_edit'
}

/** The newest first; a conflict copy stands in the list once. */
export function pushSyncConflict(
  conflicts: readonly SyncConflict[],
  added: SyncConflict,
): SyncConflict[] {
  const others = conflicts.filter(({ conflictPath }) => conflictPath !== added.conflictPath)
  return [added, ...others].slice(0, MAX_CONFLICTS)
}
