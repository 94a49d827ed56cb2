import type { VaultFileSystem } from '@/vault/files/vault-file-system'
import { notBuilt } from '../not-built'

export interface OpenOutsideMembers {
  openWebPreview(url: string): Promise<void>
  openExternal(url: string): Promise<void>
  openPresentation(path: string): Promise<void>
  openWorkspacePresentation(path: string): Promise<void>
  openVaultPresentation(path: string): Promise<void>
  openSessionPresentation(sessionId: string, path: string): Promise<void>
  openUpdateDownload(): Promise<void>
  _openFsFileWithSystemApp(store: VaultFileSystem, path: string, mimeType: string): Promise<void>
  _openLatestUpdateArtifact(): Promise<void>
}

export function openOutsideMembers(): OpenOutsideMembers {
  return notBuilt<OpenOutsideMembers>(
    'openWebPreview',
    'openExternal',
    'openPresentation',
    'openWorkspacePresentation',
    'openVaultPresentation',
    'openSessionPresentation',
    'openUpdateDownload',
    '_openFsFileWithSystemApp',
    '_openLatestUpdateArtifact',
  )
}
