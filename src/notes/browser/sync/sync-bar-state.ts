import type { Locale } from '@/foundation/i18n/locale'
import type { Translate } from '@/foundation/i18n/translate'
import { formatClock } from '@/foundation/time/time-format'
import { cutText } from '@/foundation/values/cut-text'
import type { SyncStatus } from '@/vault/status/facts'
import { formatSyncActivity, formatSyncProgressHint, syncFailureText } from '@/vault/status/texts'

const ERROR_HINT_CHARS = 32

interface SyncBarState {
  label: string
  tone: 'off' | 'syncing' | 'paused-cellular' | 'error' | 'ok' | 'idle'
  hint?: string
  /** What stays unsynced until somebody does something about it. Each sync would come between. */
  problem?: string
}

interface SyncFacts {
  syncOn: boolean
  status: Pick<SyncStatus, 'state' | 'activity' | 'lastError' | 'problem' | 'lastSyncAt'>
  /** Files of the listed folder that the server has lost. */
  missingCount: number
}

export function syncBarState(facts: SyncFacts, t: Translate, locale: Locale): SyncBarState {
  const { syncOn, status } = facts
  const problem = syncOn && status.problem ? syncFailureText(status, t) : undefined
  return { ...stateNow(facts, t, locale), problem }
}

function stateNow(
  { syncOn, status, missingCount }: SyncFacts,
  t: Translate,
  locale: Locale,
): SyncBarState {
  const { state, activity, lastSyncAt } = status
  // These two are the same in every language.
  if (!syncOn) return { label: 'Sync: Off', tone: 'off', hint: 'Tap to enable in Settings' }
  if (state === 'syncing') {
    return activity
      ? {
          label: formatSyncActivity(activity, t),
          tone: 'syncing',
          hint: formatSyncProgressHint(activity),
        }
      : { label: t('vault.sync.syncing'), tone: 'syncing' }
  }
  if (state === 'paused_cellular') {
    return {
      label: t('vault.sync.cellular_paused'),
      tone: 'paused-cellular',
      hint: t('vault.sync.cellular_paused_hint'),
    }
  }
  if (state === 'error') {
    const reason = status.problem ? undefined : syncFailureText(status, t)
    return {
      label: t('vault.sync.failed'),
      tone: 'error',
      hint: reason ? `${cutText(reason, ERROR_HINT_CHARS)}…` : t('mobile.vault.sync_open_settings'),
    }
  }
  const missing =
    missingCount > 0 ? t('vault.remote_missing.count', { count: missingCount }) : undefined
  if (!lastSyncAt) {
    return {
      label: t('vault.sync.on_idle'),
      tone: 'idle',
      hint: missing || t('vault.sync.on_idle_hint'),
    }
  }
  const time = formatClock(lastSyncAt, locale)
  return { label: t('vault.sync.last_synced', { time }), tone: 'ok', hint: missing }
}
