import { useEffect, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import type { SyncStatus } from '@/vault/status/facts'

type KnownStatus = Pick<SyncStatus, 'mode' | 'state' | 'conflicts'> & Partial<SyncStatus>

const UNKNOWN: KnownStatus = { mode: 'none', state: 'idle', conflicts: [] }

/** How the sync stands. The folder on screen comes first in it, and is synced more often. */
export function useNotesSync(folder: string) {
  const client = useClient()
  const [status, setStatus] = useState(UNKNOWN)
  const [syncOn, setSyncOn] = useState(false)

  useEffect(() => {
    let isCurrent = true
    let wasTold = false
    const ask = async () => {
      const [settings, now] = await Promise.all([
        client.getVaultSettings(),
        client.getVaultSyncStatus(),
      ])
      if (!isCurrent) return
      if (!wasTold) setStatus(now)
      setSyncOn(now.mode !== 'none' || settings.syncEnabled)
    }
    const askQuietly = () => void ask().catch(() => undefined)
    askQuietly()
    const stopClaims = client.onVaultClaimStatusChanged((claim) => {
      if (!claim.pendingClaim) askQuietly()
    })
    const stopStatus = client.onVaultSyncStatusChanged((now) => {
      wasTold = true
      setStatus(now)
      setSyncOn(now.mode !== 'none')
    })
    return () => {
      isCurrent = false
      stopClaims()
      stopStatus()
    }
  }, [client])

  useEffect(() => {
    void client.vaultSyncPrioritize(folder || null)
  }, [client, folder])

  return { status, syncOn }
}

export type NotesSync = ReturnType<typeof useNotesSync>
