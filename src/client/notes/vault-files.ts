import type { Unsubscribe } from '@/foundation/listeners'
import type { VaultFileSystem } from '@/vault/files/vault-file-system'
import type { ForceRestoreResult } from '@/vault/sync/sync-force-restore'
import type { SyncStatus } from '@/vault/sync/sync-status'

export interface VaultListEntry {
  path: string
  name: string
  isDirectory: boolean
  size: number
  modifiedAt: string
  /** The server has lost the file's content. */
  remoteMissing: boolean
}

export interface VaultDiskUsage {
  totalBytes: number
  fileCount: number
}

export interface VaultNote {
  path: string
  content: string
  size: number
  modifiedAt: string
  wikilinks: []
}

export interface FileDisplayContent {
  path: string
  /** Empty when the file is not shown as text. */
  content: string
  size: number
  truncated: false
  binary?: true
  mimeType?: string
}

import { notBuilt } from '../not-built'

export interface VaultFileMembers {
  assertVaultReady(): void
  vaultList(dir?: string, recursive?: boolean, extension?: string): Promise<VaultListEntry[]>
  vaultDiskUsage(force?: boolean): Promise<VaultDiskUsage>
  vaultNoteIndex(): Promise<{ path: string; basename: string; title: string }[]>
  vaultRead(path: string): Promise<VaultNote>
  readFileForDisplay(path: string): Promise<FileDisplayContent>
  vaultGetMediaUrl(path: string): Promise<string>
  vaultReadImage(path: string): Promise<{ path: string; dataUrl: string; size: number }>
  vaultOpenPath(path: string): Promise<''>
  vaultWrite(path: string, content: string): Promise<{ path: string; created: true; wikilinks: [] }>
  vaultWriteBytes(path: string, base64: string): Promise<{ path: string; created: true }>
  vaultWriteImage(path: string, base64: string): Promise<{ path: string; created: true }>
  vaultMkdir(path: string): Promise<{ path: string; created: true }>
  vaultCreateUntitled(dir: string, kind: 'file' | 'folder'): Promise<{ path: string }>
  vaultDelete(path: string, isDirectory?: boolean): Promise<{ path: string; deleted: true }>
  vaultDuplicate(path: string): Promise<string>
  getVaultSyncStatus(): Promise<SyncStatus>
  onVaultSyncStatusChanged(listener: (status: SyncStatus) => void): Unsubscribe
  vaultSyncNow(): Promise<void>
  vaultSyncPrioritize(path: string | null): Promise<void>
  vaultSyncReupload(path: string): Promise<void>
  vaultForceRestoreFromRemote(): Promise<ForceRestoreResult>
  _agentWriteFile(
    store: VaultFileSystem,
    path: string,
    text: string,
    isVault: boolean,
  ): Promise<void>
  _agentDeleteFile(store: VaultFileSystem, path: string, isVault: boolean): Promise<void>
}

export function vaultFileMembers(): VaultFileMembers {
  return notBuilt<VaultFileMembers>(
    'assertVaultReady',
    'vaultList',
    'vaultDiskUsage',
    'vaultNoteIndex',
    'vaultRead',
    'readFileForDisplay',
    'vaultGetMediaUrl',
    'vaultReadImage',
    'vaultOpenPath',
    'vaultWrite',
    'vaultWriteBytes',
    'vaultWriteImage',
    'vaultMkdir',
    'vaultCreateUntitled',
    'vaultDelete',
    'vaultDuplicate',
    'getVaultSyncStatus',
    'onVaultSyncStatusChanged',
    'vaultSyncNow',
    'vaultSyncPrioritize',
    'vaultSyncReupload',
    'vaultForceRestoreFromRemote',
    '_agentWriteFile',
    '_agentDeleteFile',
  )
}
