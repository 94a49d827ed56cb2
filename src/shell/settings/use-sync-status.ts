import { useEffect, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import type { SyncStatus } from '@/vault/status/facts'

/** Undefined until it is known. */
export function useSyncStatus(): SyncStatus | undefined {
  const client = useClient()
  const [status, setStatus] = useState<SyncStatus>()
  useEffect(() => {
    void client.getVaultSyncStatus().then(setStatus)
    return client.onVaultSyncStatusChanged(setStatus)
  }, [client])
  return status
}
