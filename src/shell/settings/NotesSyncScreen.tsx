import { useClient } from '@/client/ClientProvider'
import { tell } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failureText } from '@/foundation/network/failure-text'
import { formatBytes } from '@/foundation/values/byte-sizes'
import { IconWarning } from '@/foundation/widgets/icons'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import type { VaultSyncSettings } from '@/vault/accounts/vault-account-records'
import { formatStorageUsage, type StorageUsage } from '@/vault/status/storage-usage'
import { ForceRestoreCard } from './ForceRestoreCard'
import { SyncStatsCard } from './SyncStatsCard'
import { syncDot, syncRowText } from './sync-row-text'
import { useLocalNotes } from './use-local-notes'
import type { SettingsData } from './use-settings-data'

interface NotesSyncScreenProps {
  data: SettingsData
  cloudStorage: StorageUsage | null
  recoveryUnlocked: boolean
}

export function NotesSyncScreen({ data, cloudStorage, recoveryUnlocked }: NotesSyncScreenProps) {
  const { t } = useI18n()
  const { vault, sync } = data
  const { usage, files } = useLocalNotes(sync?.lastSyncAt)
  const notesSize = usage.status === 'ready' ? formatBytes(usage.data.totalBytes) : undefined
  const localNotes = [
    notesSize ?? (usage.status === 'failed' ? 'N/A' : '…'),
    files.data && t('vault.files_count', { count: files.data.count }),
  ]

  return (
    <>
      <SyncSwitches vault={vault} sync={sync} />

      <Section>
        <Row
          title={t('settings.vault.cloud_storage')}
          value={formatStorageUsage(cloudStorage ?? undefined)}
        />
        <Row
          title={t('settings.vault.local_storage')}
          value={localNotes.filter(Boolean).join(' · ')}
        />
      </Section>

      {sync?.state === 'error' && sync.lastError && (
        <div className="m-card m-settings-error" role="alert">
          <p>
            <IconWarning /> {t('settings.sync.error')}
          </p>
          <pre>{failureText(t, sync.lastError)}</pre>
        </div>
      )}
      {sync?.stats && <SyncStatsCard stats={sync.stats} />}
      <ForceRestoreCard
        emptyFiles={files.data?.empty ?? 0}
        unlocked={recoveryUnlocked}
        disabled={!vault.data?.syncEnabled || sync?.state === 'syncing'}
        onRestored={files.reload}
      />
    </>
  )
}

function SyncSwitches({ vault, sync }: Pick<SettingsData, 'vault' | 'sync'>) {
  const { t, locale } = useI18n()
  const client = useClient()
  const settings = vault.data
  const syncEnabled = settings?.syncEnabled ?? false
  const isPaused = syncEnabled && sync?.state === 'paused_cellular'
  const statusText = syncRowText(syncEnabled, sync, t, locale.resolved)

  /** One flag of the settings as they are now: another screen or a claim may have changed the rest. */
  async function toggle(flag: keyof VaultSyncSettings): Promise<void> {
    const current = await client.getVaultSettings()
    const changed = { ...current, [flag]: !current[flag] }
    vault.setData(changed)
    await client.setVaultSettings(changed)
  }

  return (
    <Section>
      <Row
        title={t('settings.vault.sync')}
        checked={syncEnabled}
        disabled={!settings}
        onClick={() => void toggle('syncEnabled')}
        end={
          <SyncState
            dot={syncDot(syncEnabled, sync)}
            text={sync?.state === 'error' && syncEnabled ? t('settings.sync.error') : statusText}
            onExplain={
              isPaused ? () => void tell(t('settings.vault.cellular_paused_explain')) : undefined
            }
          />
        }
      />
      <Row
        title={t('settings.vault.private_sync')}
        detail={t('settings.vault.private_sync_desc')}
        checked={settings?.privateSyncEnabled ?? false}
        disabled={!syncEnabled}
        onClick={() => void toggle('privateSyncEnabled')}
      />
      <Row
        title={t('settings.vault.cellular_sync')}
        detail={t('settings.vault.cellular_sync_desc')}
        checked={settings?.allowCellularSync ?? false}
        disabled={!syncEnabled}
        onClick={() => void toggle('allowCellularSync')}
      />
    </Section>
  )
}

interface SyncStateProps {
  dot: string
  text: string
  onExplain?: () => void
}

function SyncState({ dot, text, onExplain }: SyncStateProps) {
  const { t } = useI18n()
  const content = (
    <>
      <span className={`m-sync-dot is-${dot}`} />
      {text}
    </>
  )
  if (!onExplain) return <span className="m-sync-state">{content}</span>
  return (
    <button
      type="button"
      className="m-sync-state"
      aria-label={t('settings.vault.cellular_paused_explain')}
      onClick={onExplain}
    >
      {content}
    </button>
  )
}
