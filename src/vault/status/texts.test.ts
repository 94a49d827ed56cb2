/*
 * Checks the English sentences about the sync's activity and failures, and which notices are left
 * after a dismissal. The translator is bound to 'en'; some expectations are written out, others
 * are looked up by the key that the code should choose.
 */
import { expect, it } from 'vitest'
import { translate } from '@/foundation/i18n/translate'
import { SilentServerError } from '../wire/heard-of'
import type { SyncActivity, SyncConflict, SyncPolicy, SyncStatus } from './facts'
import { formatSyncActivity, syncFailureText, syncPolicyKey, visibleSyncNotices } from './texts'

// With a total of 0 there are no pages to count, so the index 3 goes unmentioned. An upload names
// the file without its folder.
it.each<[SyncActivity, string]>([
  [{ phase: 'scanning', index: 0, total: 0 }, 'Scanning local files…'],
  [{ phase: 'pulling', index: 3, total: 0 }, 'Checking for remote changes…'],
  [{ phase: 'uploading', file: 'work/plan.md', index: 2, total: 9 }, 'Uploading plan.md (2/9)…'],
])('tells what the sync does: %j', (activity, text) => {
  expect(formatSyncActivity(activity, (key, variables) => translate('en', key, variables))).toBe(
    text,
  )
})

const FILM = { kind: 'too_large', file: 'film.mov', limitBytes: 20 * 1024 ** 2 } as const

// The order of precedence shows here: a problem is told even in the idle state, and it wins over
// the last error. Of refused requests, a JSON body with an error text is quoted, while the HTML
// after 502 gives way to the general network message.
it.each<[Pick<SyncStatus, 'state' | 'lastError' | 'problem'>, string | undefined]>([
  [{ state: 'idle', lastError: '' }, undefined],
  [{ state: 'idle', problem: FILM }, 'Not synced, larger than 20.0 MB: film.mov'],
  [
    { state: 'idle', problem: { ...FILM, others: 2 } },
    'Not synced, larger than 20.0 MB: film.mov and 2 more',
  ],
  [
    { state: 'error', lastError: 'HTTP upload failed: 507', problem: { kind: 'server_full' } },
    "The server's disk is full. What is new stays on this device until there is room.",
  ],
  [{ state: 'error', lastError: 'Something else' }, 'Something else'],
  [
    { state: 'error', lastError: 'HTTP 502 Bad Gateway - <html>' },
    translate('en', 'chat.network_error.body'),
  ],
  [{ state: 'error', lastError: 'HTTP 500 - {"error":"Back at noon"}' }, 'Back at noon'],
  [
    { state: 'error', lastError: new SilentServerError().message },
    translate('en', 'network.offline_banner'),
  ],
])('says why notes are not synced: %j', (status, text) => {
  expect(syncFailureText(status, (key, values) => translate('en', key, values))).toBe(text)
})

it('hides a dismissed recommendation until it changes, and never a policy that stops something', () => {
  // Dismisses the second policy by its key, then asks whether the first is still shown.
  const shown = (policy: SyncPolicy, dismissed: SyncPolicy) =>
    visibleSyncNotices({ policy, dismissedPolicyKey: syncPolicyKey(dismissed), conflicts: [] })
      .policy
  const recommended: SyncPolicy = { level: 'recommended', message: 'Update soon' }
  const blocked: SyncPolicy = { level: 'blocked' }

  expect(shown(recommended, recommended)).toBeUndefined()
  // The message is part of the key, so new words undo the dismissal.
  expect(shown({ ...recommended, message: 'Update now' }, recommended)).toBeDefined()
  // Its key matches the dismissed one, yet the level keeps it visible.
  expect(shown(blocked, blocked)).toBe(blocked)
  expect(shown({ level: 'ok' }, recommended)).toBeUndefined()
})

it('hides the conflicts up to the time of their dismissal', () => {
  const conflict = (at: number): SyncConflict => ({
    path: 'a.md',
    conflictPath: `a.sync-conflict-${at}.md`,
    reason: 'concurrent_edit',
    at,
  })
  const visible = visibleSyncNotices({
    conflicts: [conflict(2500), conflict(2000)],
    dismissedPolicyKey: '',
    conflictsDismissedAt: 2000,
  })
  // The comparison is strict: with a dismissal at 2000, the conflict at 2000 is hidden and the one
  // at 2500 stays.
  expect(visible.conflicts.map(({ at }) => at)).toEqual([2500])
})
