import { notBuilt } from '../not-built'

export interface VaultRenameMembers {
  vaultRename(
    oldPath: string,
    newPath: string,
  ): Promise<{ oldPath: string; newPath: string; updatedLinks?: number }>
  vaultPromoteConflictCopy(conflictPath: string): Promise<{ path: string }>
}

export function vaultRenameMembers(): VaultRenameMembers {
  return notBuilt<VaultRenameMembers>('vaultRename', 'vaultPromoteConflictCopy')
}
