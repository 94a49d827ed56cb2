import { expect, test } from 'vitest'
import { translate } from '@/foundation/i18n/translate'
import type { SyncStatus } from '@/vault/status/facts'
import { syncBarState } from './sync-bar-state'

const activity = { phase: 'uploading', file: 'work/plan.md', index: 3, total: 10 } as const
const at = { lastSyncAt: new Date(2026, 0, 5, 9, 5).toISOString() }

const t: Parameters<typeof syncBarState>[1] = (key, values) => translate('en', key, values)

test.each([
  [{ syncOn: false, state: 'error' }, 'off', 'Sync: Off', 'Tap to enable in Settings'],
  [{ state: 'syncing', activity }, 'syncing', 'Uploading plan.md (3/10)…', '3/10'],
  [{ state: 'syncing' }, 'syncing', 'Syncing…', undefined],
  [{ state: 'error', lastError: 'x'.repeat(40) }, 'error', 'Sync failed', `${'x'.repeat(32)}…`],
  [{ state: 'error', lastError: 'No answer.' }, 'error', 'Sync failed', 'No answer.…'],
  [
    { state: 'error', lastError: 'TypeError: Failed to fetch' },
    'error',
    'Sync failed',
    'Network unavailable. Please chec…',
  ],
  [{ state: 'error' }, 'error', 'Sync failed', 'Tap to open settings'],
  [{ state: 'idle', ...at }, 'ok', 'Synced 09:05', undefined],
  [{ state: 'idle', ...at, missing: 2 }, 'ok', 'Synced 09:05', '2 files missing on the server'],
  [{ state: 'idle' }, 'idle', 'Sync is on', 'Changes sync automatically'],
] as const)('%j shows as %s', (facts, tone, label, hint) => {
  const {
    syncOn = true,
    missing = 0,
    ...status
  } = { ...facts } as {
    syncOn?: boolean
    missing?: number
    state: 'idle'
  }
  expect(syncBarState({ syncOn, status, missingCount: missing }, t, 'en')).toEqual({
    label,
    tone,
    ...(hint && { hint }),
  })
})

test('what keeps notes from being synced stands there in full, whatever the sync does', () => {
  const problemAt = (state: SyncStatus['state'], syncOn = true) => {
    const status = { state, problem: { kind: 'server_full' }, lastError: 'HTTP 507' } as const
    return syncBarState({ syncOn, status, missingCount: 0 }, t, 'en').problem
  }
  const text = "The server's disk is full. What is new stays on this device until there is room."
  expect([problemAt('idle'), problemAt('syncing'), problemAt('error')]).toEqual([text, text, text])
  expect(problemAt('idle', false)).toBeUndefined()
})
