/*
 * Shows the state of the notes sync and lets the user change its switches, see storage use and
 * force a restore. Sync status and settings come in through `data`; the number and size of local
 * notes are loaded here and again whenever the sync marker changes. The text and the dot are
 * derived from the same status, so the summary and the switch row agree. A switch change goes into
 * the shared vault data first and then to the client.
 */
import { useEffect, useRef, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { alertUser, ask } from '@/foundation/ask'
import { useAction } from '@/foundation/async/use-action'
import { useLoad } from '@/foundation/async/use-load'
import { IS_DEV_BUILD } from '@/foundation/build-config'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { Locale } from '@/foundation/i18n/locale'
import type { Translate } from '@/foundation/i18n/translate'
import { formatClock } from '@/foundation/time/time-format'
import { formatBytes } from '@/foundation/values/byte-sizes'
import { IconWarning } from '@/foundation/widgets/icons'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import type { VaultSyncSettings } from '@/vault/accounts/vault-account-records'
import type { SyncStatus } from '@/vault/status/facts'
import { formatStorageUsage, type StorageUsage } from '@/vault/status/storage-usage'
import { syncFailureText } from '@/vault/status/texts'
import { SyncStatsCard } from './SyncStatsCard'
import type { SettingsData } from './use-settings-data'

/** How the notes sync is doing, in a word or two. */
function syncRowText(
  enabled: boolean,
  status: SyncStatus | undefined,
  t: Translate,
  locale: Locale,
): string {
  // The order decides. The switch wins over any status, so a sync that is off never shows an old
  // error. Syncing, paused and failed come before the time of the last sync, which may still be
  // set from an earlier run and would hide them.
  if (!enabled) return t('settings.sync.off')
  if (status?.state === 'syncing') return t('settings.sync.syncing')
  if (status?.state === 'paused_cellular') return t('settings.vault.cellular_paused')
  // A failure without a text of its own falls back to the general error wording.
  if (status?.state === 'error') return syncFailureText(status, t) ?? t('settings.sync.error')
  if (!status?.lastSyncAt) return t('vault.sync.on_idle')
  return t('settings.sync.synced', { time: formatClock(status.lastSyncAt, locale) })
}

type SyncDot = 'off' | 'error' | 'paused-cellular' | 'syncing' | 'ok'

/**
 * Partial on purpose: a state without an entry, like a status that hasn't arrived, gets the 'ok'
 * dot as long as sync is on.
 */
const DOTS: Partial<Record<SyncStatus['state'], SyncDot>> = {
  error: 'error',
  paused_cellular: 'paused-cellular',
  syncing: 'syncing',
}

const syncDot = (enabled: boolean, status: SyncStatus | undefined): SyncDot =>
  enabled ? ((status && DOTS[status.state]) ?? 'ok') : 'off'

interface NotesSyncScreenProps {
  data: SettingsData
  cloudStorage: StorageUsage | null
}

export function NotesSyncSummary({ data }: Pick<NotesSyncScreenProps, 'data'>) {
  const { t, locale } = useI18n()
  // Until the settings have loaded, sync counts as off here.
  return syncRowText(data.vault.data?.syncEnabled ?? false, data.sync, t, locale.resolved)
}

export function NotesSyncScreen({ data, cloudStorage }: NotesSyncScreenProps) {
  const { t } = useI18n()
  const { vault, sync, recoveryUnlocked } = data
  // One that failed has brought some of the notes all the same.
  const lastSync =
    sync?.state === 'error' ? `failed ${sync.stats.totalSyncCycles}` : sync?.lastSyncAt
  // The marker changes with each failed cycle as well: "failed 4" becomes "failed 5" although the
  // time of the last success stays the same. Without the cycle number, a second failure in a row
  // would look like no change and the notes wouldn't be counted again.
  const { usage, files } = useLocalNotes(lastSync)
  // Needs sync to be switched on, so the error card disappears with the switch even if the status
  // still holds a failure.
  const failure = vault.data?.syncEnabled && sync && syncFailureText(sync, t)
  const notesSize = usage.status === 'ready' ? formatBytes(usage.data.totalBytes) : undefined
  // Size and count load separately. The size always has a placeholder, while a missing count is
  // dropped by the filter below, so no lone separator is left behind.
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

      {failure && (
        <div className="m-card m-settings-error" role="alert">
          <p>
            <IconWarning /> {t(sync.problem ? 'vault.sync.partly' : 'settings.sync.error')}
          </p>
          <p>{failure}</p>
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

/**
 * The first switch waits for the settings to load; the other two depend on sync being on, and so
 * are disabled until then as well. On an error the row shows only the short wording, since the
 * full reason stands in the card further down.
 */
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
    // Shown before it is saved, so the switch moves without waiting for the write. Only the named
    // flag is flipped: if private sync was turned on elsewhere meanwhile, turning off cellular
    // sync keeps it on.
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
              isPaused
                ? () => void alertUser(t('settings.vault.cellular_paused_explain'))
                : undefined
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

/**
 * Becomes a button only when there is something to explain, which is while sync is paused on
 * cellular; otherwise it is plain text that can't take the focus.
 */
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

/** The notes on this device, counted and measured. `lastSync` tells one sync from the next. */
function useLocalNotes(lastSync: string | undefined) {
  const client = useClient()
  // Measured anew each time, or it would contradict the number of files after a sync.
  const usage = useLoad('usage', () => client.vaultDiskUsage(true))
  // Directories are left out, and a file of size 0 counts as empty. A folder with three files of
  // 0, 12 and 0 bytes gives a count of 3 and 2 empty, and that second number turns the restore
  // card into a warning.
  const files = useLoad('files', async () => {
    const entries = await client.vaultList()
    const all = entries.filter((entry) => !entry.isDirectory)
    return { count: all.length, empty: all.filter((file) => file.size === 0).length }
  })

  // Taken out so that the effect depends on the two functions alone and not on the whole load
  // objects, which change with their data.
  const { reload: reloadUsage } = usage
  const { reload: reloadFiles } = files
  // Starts at the current marker, so the effect does nothing on mount, when the two loads above
  // are already fetching for the first time.
  const measuredAt = useRef(lastSync)
  useEffect(() => {
    // Only a sync that has ended since may have changed them.
    if (measuredAt.current === lastSync) return
    // Noted before reloading: if the effect runs again because a reload function changed, the
    // check above stops it from measuring the same sync twice.
    measuredAt.current = lastSync
    void reloadUsage()
    void reloadFiles()
  }, [lastSync, reloadFiles, reloadUsage])

  return { usage, files }
}

interface ForceRestoreCardProps {
  /** Notes without content, which the server may still have. */
  emptyFiles: number
  unlocked: boolean
  disabled: boolean
  onRestored: () => Promise<void>
}

/**
 * The parent disables the button while sync is off or running, and passes the reload of the file
 * list as `onRestored`. That brings a new count of empty notes, so the warning can go away without
 * leaving the screen.
 */
function ForceRestoreCard({ emptyFiles, unlocked, disabled, onRestored }: ForceRestoreCardProps) {
  const { t } = useI18n()
  const client = useClient()
  const [result, setResult] = useState<string | null>(null)
  const restore = useAction(async () => {
    if (!(await ask(t('mobile.settings.force_restore_confirm')))) return
    setResult(null)
    const { restored, failed, skipped } = await client.vaultForceRestoreFromRemote()
    // Stored before the parent is told, so the numbers are already set while the file list is
    // still being read.
    setResult(t('settings.vault.force_restore_done', { restored, failed, skipped }))
    await onRestored()
  })
  // With no empty notes left, the card and its result text vanish too, unless recovery is unlocked
  // or this is a development build.
  if (emptyFiles === 0 && !unlocked && !IS_DEV_BUILD) return null

  return (
    <div className={`m-card m-settings-restore ${emptyFiles > 0 ? 'is-warning' : ''}`}>
      <h2>
        {emptyFiles > 0 && <IconWarning />} {t('settings.vault.force_restore')}
      </h2>
      <p>
        {emptyFiles > 0
          ? t('settings.vault.force_restore_detected', { count: emptyFiles })
          : t('settings.vault.force_restore_desc')}
      </p>
      <button
        type="button"
        className="m-button is-wide"
        disabled={disabled || restore.busy}
        onClick={() => void restore.run()}
      >
        {t(restore.busy ? 'settings.vault.force_restore_running' : 'settings.vault.force_restore')}
      </button>
      {(restore.error ?? result) && <p role="status">{restore.error ?? result}</p>}
    </div>
  )
}
