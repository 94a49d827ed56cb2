import { useClient } from '@/client/ClientProvider'
import { alertUser } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { syncBarState } from './sync-bar-state'
import type { NotesSync } from './use-notes-sync'

interface SyncBarProps extends NotesSync {
  missingCount: number
  onOpenSyncSettings: () => void
}

export function SyncBar({ status, syncOn, missingCount, onOpenSyncSettings }: SyncBarProps) {
  const { t, locale } = useI18n()
  const client = useClient()
  const facts = { syncOn, status, missingCount }
  const { label, tone, hint, problem } = syncBarState(facts, t, locale.resolved)
  const isPaused = syncOn && status.state === 'paused_cellular'
  // Where the bar has no room for it, the settings say in full what is wrong.
  const needsSettings = !syncOn || status.state === 'error' || status.problem !== undefined

  const act = () => {
    if (needsSettings) onOpenSyncSettings()
    else if (isPaused) void alertUser(t('settings.vault.cellular_paused_explain'))
    else void client.vaultSyncNow()
  }
  const explanation = isPaused
    ? t('settings.vault.cellular_paused_explain')
    : t('mobile.vault.tap_to_sync')
  return (
    <button
      type="button"
      className={`m-sync-bar m-sync-${tone}`}
      title={needsSettings ? undefined : explanation}
      onClick={act}
    >
      <span className="m-sync-dot" />
      <span className="m-sync-label">{label}</span>
      {hint && <span className="m-sync-hint">{hint}</span>}
      {problem && <span className="m-sync-problem">{problem}</span>}
    </button>
  )
}
