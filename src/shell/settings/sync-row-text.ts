import type { Locale } from '@/foundation/i18n/locale'
import type { Translate } from '@/foundation/i18n/translate'
import { formatClock } from '@/foundation/time/time-format'
import type { SyncStatus } from '@/vault/status/facts'
import { syncFailureText } from '@/vault/status/texts'

/** How the notes sync is doing, in a word or two. */
export function syncRowText(
  enabled: boolean,
  status: SyncStatus | undefined,
  t: Translate,
  locale: Locale,
): string {
  if (!enabled) return t('settings.sync.off')
  if (status?.state === 'syncing') return t('settings.sync.syncing')
  if (status?.state === 'paused_cellular') return t('settings.vault.cellular_paused')
  if (status?.state === 'error') return syncFailureText(status, t) ?? t('settings.sync.error')
  if (!status?.lastSyncAt) return t('vault.sync.on_idle')
  return t('settings.sync.synced', { time: formatClock(status.lastSyncAt, locale) })
}

type SyncDot = 'off' | 'error' | 'paused-cellular' | 'syncing' | 'ok'

const DOTS: Partial<Record<SyncStatus['state'], SyncDot>> = {
  error: 'error',
  paused_cellular: 'paused-cellular',
  syncing: 'syncing',
}

export const syncDot = (enabled: boolean, status: SyncStatus | undefined): SyncDot =>
  enabled ? ((status && DOTS[status.state]) ?? 'ok') : 'off'
