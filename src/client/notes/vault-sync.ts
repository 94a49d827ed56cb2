import type { Unsubscribe } from '@/foundation/state/listeners'
import type { SyncStatus } from '@/vault/status/facts'
import type { ForceRestoreResult } from '@/vault/sync/force-restore'
import type { MobileClient } from '../mobile-client'

export interface VaultSyncMembers {
  getVaultSyncStatus(): Promise<SyncStatus>
  onVaultSyncStatusChanged(listener: (status: SyncStatus) => void): Unsubscribe
  /** Asks for a cycle without waiting for it. */
  vaultSyncNow(): Promise<void>
  /** What is open comes first, and is synced more often. */
  vaultSyncPrioritize(path: string | null): Promise<void>
  vaultSyncReupload(path: string): Promise<void>
  vaultForceRestoreFromRemote(): Promise<ForceRestoreResult>
}

export function vaultSyncMembers({
  syncManager,
}: Pick<MobileClient, 'syncManager'>): VaultSyncMembers {
  return {
    getVaultSyncStatus: async () => syncManager.getStatus(),
    onVaultSyncStatusChanged: (listener) => syncManager.onStatusChanged(listener),
    vaultSyncNow: async () => syncManager.syncNow(),
    vaultSyncPrioritize: async (path) => syncManager.setPriorityPath(path),
    vaultSyncReupload: async (path) => syncManager.markFileForReupload(path),
    vaultForceRestoreFromRemote: () => syncManager.forceRestoreFromRemote(),
  }
}
