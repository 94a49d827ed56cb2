import { useEffect, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import type { SyncStatus } from '@/vault/status/facts'

/** As many taps on the version as show the recovery of notes. */
const TAPS_TO_UNLOCK = 5

/**
 * What several settings screens show. Anything that other screens can change, or a sign-in loads
 * late, is read again whenever the settings come into sight.
 */
export function useSettingsData(active: boolean) {
  const client = useClient()
  const [versionTaps, setVersionTaps] = useState(0)
  const permissions = useLoad('permissions', () => client.getPermissionSummary())
  const deletion = useLoad('deletion', async () => {
    const answer = await client.getAccountDeletionRequest()
    // A request that is pending must not look withdrawn while the server can't be asked.
    if (!answer.ok) throw new Error(answer.error)
    return answer.request
  })
  const sync = useSyncStatus()
  const vault = useLoad('vault', () => client.getVaultSettings())

  const { reload: reloadVault } = vault
  const { reload: reloadPermissions } = permissions
  useEffect(() => {
    if (!active) return
    void client.refreshUserData()
    void reloadVault()
    void reloadPermissions()
    return client.onVaultClaimStatusChanged(() => void reloadVault())
  }, [active, client, reloadPermissions, reloadVault])

  return {
    permissions,
    deletion,
    vault,
    sync,
    recoveryUnlocked: versionTaps >= TAPS_TO_UNLOCK,
    countVersionTap: () => setVersionTaps((taps) => taps + 1),
  }
}

export type SettingsData = ReturnType<typeof useSettingsData>

/** Undefined until it is known. */
function useSyncStatus(): SyncStatus | undefined {
  const client = useClient()
  const [status, setStatus] = useState<SyncStatus>()
  useEffect(() => {
    void client.getVaultSyncStatus().then(setStatus)
    return client.onVaultSyncStatusChanged(setStatus)
  }, [client])
  return status
}
