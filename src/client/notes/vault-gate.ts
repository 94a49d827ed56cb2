import type { VaultClaimState } from '@/vault/accounts/vault-account-manager'
import { VaultClaimPendingError } from '@/vault/accounts/vault-errors'
import {
  builtinVaultFolderFileError,
  isBuiltinVaultRootPath,
} from '@/vault/files/builtin-vault-folders'

/**
 * Comes before every change to the vault. The notes from before accounts are offered only as long
 * as the account has none of its own: a note written now would put them out of reach.
 */
export function assertClaimSettled({ pendingClaim }: VaultClaimState): void {
  if (pendingClaim) throw new VaultClaimPendingError()
}

/** Comes before anything gets a new path. */
export function assertPathAllowed(path: string): void {
  if (isBuiltinVaultRootPath(path)) throw new Error(builtinVaultFolderFileError(path))
}

export const PATH_TAKEN = 'A file or folder with the same name already exists in the destination.'
