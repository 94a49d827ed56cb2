import { useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { readLocal, writeLocal } from '@/foundation/state/local-store'
import { vaultBasename } from '@/vault/files/vault-paths'
import type { SyncConflict, SyncPolicy, SyncStatus } from '@/vault/status/facts'
import { syncPolicyKey, visibleSyncNotices } from '@/vault/status/texts'

/** What the user has read already, on this device. */
const VAULT_DISMISSED_POLICY_KEY = 'orbel.mobile.vaultSync.dismissedPolicy'
const VAULT_CONFLICTS_DISMISSED_AT_KEY = 'orbel.mobile.vaultSync.conflictsDismissedAt'

interface VaultSyncNoticesProps {
  status: Pick<SyncStatus, 'policy' | 'conflicts'>
  /** Shows the copy that a conflict left. */
  onOpen: (conflictPath: string) => void
}

/** What the server asks of this version of the app, and notes that changed on two devices at once. */
export function VaultSyncNotices({ status, onOpen }: VaultSyncNoticesProps) {
  const [dismissedPolicyKey, setDismissedPolicyKey] = useState(
    () => readLocal(VAULT_DISMISSED_POLICY_KEY) ?? '',
  )
  const [conflictsDismissedAt, setConflictsDismissedAt] = useState(
    () => Number(readLocal(VAULT_CONFLICTS_DISMISSED_AT_KEY)) || 0,
  )
  const { policy, conflicts } = visibleSyncNotices({
    policy: status.policy,
    conflicts: status.conflicts,
    dismissedPolicyKey,
    conflictsDismissedAt,
  })

  const dismissPolicy = () => {
    const key = syncPolicyKey(policy)
    writeLocal(VAULT_DISMISSED_POLICY_KEY, key)
    setDismissedPolicyKey(key)
  }
  const dismissConflicts = () => {
    const newest = Math.max(...conflicts.map(({ at }) => at))
    writeLocal(VAULT_CONFLICTS_DISMISSED_AT_KEY, String(newest))
    setConflictsDismissedAt(newest)
  }
  return (
    <>
      {policy && <PolicyNotice policy={policy} onDismiss={dismissPolicy} />}
      {conflicts.length > 0 && (
        <ConflictNotice conflicts={conflicts} onOpen={onOpen} onDismiss={dismissConflicts} />
      )}
    </>
  )
}

function PolicyNotice({ policy, onDismiss }: { policy: SyncPolicy; onDismiss: () => void }) {
  const { t } = useI18n()
  const { level, title, message } = policy
  const stops = level === 'write_blocked' ? level : 'blocked'
  const text = t(`vault.sync.policy.${level === 'recommended' ? level : stops}`)
  return (
    <div className={`m-vault-sync-notice is-${level}`} role="status">
      {title && <strong>{title}</strong>}
      <p>{message ?? text}</p>
      {level === 'recommended' && (
        <button type="button" className="m-button is-small is-quiet" onClick={onDismiss}>
          {t('vault.sync.policy.dismiss')}
        </button>
      )}
    </div>
  )
}

interface ConflictNoticeProps {
  conflicts: readonly SyncConflict[]
  onOpen: (conflictPath: string) => void
  onDismiss: () => void
}

function ConflictNotice({ conflicts, onOpen, onDismiss }: ConflictNoticeProps) {
  const { t } = useI18n()
  return (
    <div className="m-vault-sync-notice" role="status">
      <ul>
        {conflicts.map(({ path, conflictPath, reason }) => (
          <li key={conflictPath}>
            <p>
              {t(`vault.sync.conflict.${reason}`, {
                path,
                name: vaultBasename(conflictPath) || conflictPath,
              })}
            </p>
            <button
              type="button"
              className="m-button is-small"
              onClick={() => onOpen(conflictPath)}
            >
              {t('vault.sync.conflict.open')}
            </button>
          </li>
        ))}
      </ul>
      <button type="button" className="m-button is-small is-quiet" onClick={onDismiss}>
        {t('vault.sync.conflict.dismiss')}
      </button>
    </div>
  )
}
