/*
 * Turns the facts of the sync into what the user reads: its activity, why notes are not synced,
 * and the notices still to be shown. The translator is passed in, so the functions hold no state.
 * A policy's key links two of them: it is kept when a notice is dismissed and compared when
 * notices are chosen.
 */
import { serverErrorText } from '@/api/http/http-result'
import type { Translate } from '@/foundation/i18n/translate'
import { failureText } from '@/foundation/network/failure-text'
import { formatByteSize } from '@/foundation/values/byte-sizes'
import { parseJson } from '@/foundation/values/json-values'
import { vaultBasename } from '../files/vault-paths'
import type { SyncActivity, SyncConflict, SyncPolicy, SyncProblem, SyncStatus } from './facts'

const SYNC_PHASE_LABEL_KEYS = {
  scanning: 'vault.sync.scanning',
  pulling: 'vault.sync.pulling',
  deleting: 'vault.sync.deleting',
  uploading: 'vault.sync.uploading',
  downloading: 'vault.sync.downloading',
  verifying: 'vault.sync.verifying',
} as const

export function formatSyncActivity(
  { phase, file = '', index, total }: SyncActivity,
  t: Translate,
): string {
  // Only a known number of pages is worth showing; with a total of 0 the plain label below is
  // used.
  if (phase === 'pulling' && total > 0) return t('vault.sync.pulling_page', { index, total })
  if (phase === 'scanning' || phase === 'pulling') return t(SYNC_PHASE_LABEL_KEYS[phase])
  return t(SYNC_PHASE_LABEL_KEYS[phase], { file: vaultBasename(file), index, total })
}

export function formatSyncProgressHint({ index, total }: SyncActivity): string {
  return total > 0 ? `${index}/${total}` : ''
}

/** An answer that was no reply of the sync: a status and what came with it. */
const REFUSED = /\bHTTP (\d{3})\b.*? - (.*)/s

/** Why notes are not synced; nothing when they are. */
export function syncFailureText(
  { state, lastError, problem }: Pick<SyncStatus, 'state' | 'lastError' | 'problem'>,
  t: Translate,
): string | undefined {
  // This comes before the test of the state, because files can be left out although the sync
  // itself ended well and is idle.
  if (problem) return problemText(problem, t)
  if (state !== 'error' || !lastError) return undefined
  // 'HTTP 500 - {"error":"Back at noon"}' yields 500 and the JSON. 'HTTP upload failed: 507' has
  // no digits right after HTTP, so nothing matches and the status stays undefined.
  const [, status, body = ''] = REFUSED.exec(lastError) ?? []
  // A body without a readable error text is reduced to its status, such as 'HTTP 502', which keeps
  // HTML from the user. Errors that didn't match are passed on whole.
  return failureText(t, status ? (serverErrorText(parseJson(body)) ?? `HTTP ${status}`) : lastError)
}

function problemText(
  { kind, file = '', others = 0, limitBytes = 0 }: SyncProblem,
  t: Translate,
): string {
  const limit = formatByteSize(limitBytes)
  // `others` counts the files besides the named one: 2 gives "film.mov and 2 more".
  if (others > 0) return t('vault.sync.problem.too_large_more', { file, limit, count: others })
  return t(`vault.sync.problem.${kind}`, { file, limit })
}

/** Tells notices apart, so that a dismissed one stays hidden until the server says something new. */
export function syncPolicyKey(policy: SyncPolicy | undefined): string {
  if (!policy || policy.level === 'ok') return ''
  // A change of level, title or message makes another key; 'recommended||Update soon' is one
  // without a title.
  return `${policy.level}|${policy.title ?? ''}|${policy.message ?? ''}`
}

/** Only recommendations can be dismissed: the other policies stop something. */
export function visibleSyncNotices({
  policy,
  conflicts,
  dismissedPolicyKey,
  conflictsDismissedAt = 0,
}: {
  policy?: SyncPolicy
  conflicts: readonly SyncConflict[]
  dismissedPolicyKey: string
  conflictsDismissedAt?: number
}): { policy?: SyncPolicy; conflicts: SyncConflict[] } {
  const key = syncPolicyKey(policy)
  const isDismissed = policy?.level === 'recommended' && key === dismissedPolicyKey
  // The key is empty for a missing policy and for level 'ok', so neither is shown.
  return {
    policy: key && !isDismissed ? policy : undefined,
    conflicts: conflicts.filter(({ at }) => at > conflictsDismissedAt),
  }
}
