import { useI18n } from '@/foundation/i18n/I18nProvider'
import { formatClock } from '@/foundation/time/time-format'
import { formatBytes } from '@/foundation/values/byte-sizes'
import { Section } from '@/foundation/widgets/Section'
import { SYNC_ACTIVE_INTERVAL_MS, SYNC_IDLE_INTERVAL_MS } from '@/vault/cycle/rules/cursor-rules'
import type { SyncStats } from '@/vault/status/facts'

const seconds = (ms: number) => Math.round(ms / 1000)

export function SyncStatsCard({ stats }: { stats: SyncStats }) {
  const { t, locale } = useI18n()
  const changed = stats.filesUploaded + stats.filesDownloaded
  const deleted = stats.filesDeletedLocal + stats.filesDeletedRemote
  const lastRun = stats.lastSyncDurationMs === undefined ? '' : `${stats.lastSyncDurationMs}ms · `
  const since = formatClock(stats.sessionStartedAt, locale.resolved, { seconds: true })

  const cells = [
    {
      label: t('settings.vault.stats_upload'),
      value: formatBytes(stats.bytesUploaded),
      detail: t('vault.files_count', { count: stats.filesUploaded }),
    },
    {
      label: t('settings.vault.stats_download'),
      value: formatBytes(stats.bytesDownloaded),
      detail: t('vault.files_count', { count: stats.filesDownloaded }),
    },
    {
      label: t('settings.vault.stats_changes'),
      value: `+${changed} / -${deleted}`,
      detail: `Del: ${stats.filesDeletedLocal} loc / ${stats.filesDeletedRemote} rem`,
    },
    {
      label: t('settings.vault.stats_frequency'),
      value: `${stats.totalSyncCycles} ${t('settings.vault.stats_cycles')}`,
      detail: `${lastRun}${seconds(SYNC_IDLE_INTERVAL_MS)}s idle / ${seconds(SYNC_ACTIVE_INTERVAL_MS)}s act`,
    },
  ]

  return (
    <Section title={`${t('settings.vault.dev_stats')} · ${since}`}>
      <dl className="m-settings-stats">
        {cells.map(({ label, value, detail }) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>
              {value}
              <small>{detail}</small>
            </dd>
          </div>
        ))}
      </dl>
    </Section>
  )
}
