export interface RegistrySyncResult {
  recovered: number
  pruned: number
}

import { notBuilt } from '../not-built'

export interface CloudRegistryMembers {
  _ensureCloudRegistryFresh(force?: boolean): Promise<void>
  _syncCloudSessionRegistry(): Promise<RegistrySyncResult>
  _runCloudSessionRegistrySync(): Promise<RegistrySyncResult>
  _dedupeLocalCloudSessions(options?: { persist?: boolean; notify?: boolean }): number
  _resumeCloudTurnsOnStartup(force?: boolean): Promise<void>
}

export function cloudRegistryMembers(): CloudRegistryMembers {
  return notBuilt<CloudRegistryMembers>(
    '_ensureCloudRegistryFresh',
    '_syncCloudSessionRegistry',
    '_runCloudSessionRegistrySync',
    '_dedupeLocalCloudSessions',
    '_resumeCloudTurnsOnStartup',
  )
}
