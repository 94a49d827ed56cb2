import type { Unsubscribe } from '@/foundation/state/listeners'
import type { FileChange } from '@/vault/files/file-changes'
import type { SyncStatus } from '@/vault/status/facts'
import type { ForceRestoreResult } from '@/vault/sync/force-restore'
import type { Vault } from './vault'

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

export function vaultSyncMembers({ sync }: Vault): VaultSyncMembers {
  return {
    onVaultFilesChanged: sync.onFilesChanged,
    getVaultSyncStatus: async () => sync.getStatus(),
    onVaultSyncStatusChanged: (listener) => sync.onStatusChanged(listener),
    vaultSyncNow: async () => sync.syncNow(),
    vaultSyncPrioritize: async (path) => sync.setPriorityPath(path),
    vaultSyncReupload: async (path) => sync.markFileForReupload(path),
    vaultForceRestoreFromRemote: () => sync.forceRestoreFromRemote(),
  }
}
