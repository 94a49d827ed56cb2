import type { Unsubscribe } from '@/foundation/state/listeners'
import type { FileChange } from '@/vault/files/file-changes'
import type { SyncStatus } from '@/vault/status/facts'
import type { ForceRestoreResult } from '@/vault/sync/force-restore'
import type { MobileClient } from '../mobile-client'

export interface VaultSyncMembers {
  /** Tells of each change as soon as it is done, whoever makes it: the user, an agent or the sync. */
  onVaultFilesChanged(listener: (change: FileChange) => void): Unsubscribe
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
    onVaultFilesChanged: syncManager.onFilesChanged,
    getVaultSyncStatus: async () => syncManager.getStatus(),
    onVaultSyncStatusChanged: (listener) => syncManager.onStatusChanged(listener),
    vaultSyncNow: async () => syncManager.syncNow(),
    vaultSyncPrioritize: async (path) => syncManager.setPriorityPath(path),
    vaultSyncReupload: async (path) => syncManager.markFileForReupload(path),
    vaultForceRestoreFromRemote: () => syncManager.forceRestoreFromRemote(),
  }
}
