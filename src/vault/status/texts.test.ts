import { expect, it } from 'vitest'
import { translate } from '@/foundation/i18n/translate'
import type { SyncActivity, SyncConflict, SyncPolicy } from './facts'
import { formatSyncActivity, syncPolicyKey, visibleSyncNotices } from './texts'

it.each<[SyncActivity, string]>([
  [{ phase: 'scanning', index: 0, total: 0 }, 'Scanning local files…'],
  [{ phase: 'pulling', index: 3, total: 0 }, 'Checking for remote changes…'],
  [{ phase: 'uploading', file: 'work/plan.md', index: 2, total: 9 }, 'Uploading plan.md (2/9)…'],
])('tells what the sync does: %j', (activity, text) => {
  expect(formatSyncActivity(activity, (key, variables) => translate('en', key, variables))).toBe(
    text,
  )
})

it('hides a dismissed recommendation until it changes, and never a policy that stops something', () => {
  const shown = (policy: SyncPolicy, dismissed: SyncPolicy) =>
    visibleSyncNotices({ policy, dismissedPolicyKey: syncPolicyKey(dismissed), conflicts: [] })
      .policy
  const recommended: SyncPolicy = { level: 'recommended', message: 'Update soon' }
  const blocked: SyncPolicy = { level: 'blocked' }

  expect(shown(recommended, recommended)).toBeUndefined()
  expect(shown({ ...recommended, message: 'Update now' }, recommended)).toBeDefined()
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
  expect(visible.conflicts.map(({ at }) => at)).toEqual([2500])
})
