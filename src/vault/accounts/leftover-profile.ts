import { readLocal, removeLocal, writeLocal } from '@/foundation/state/local-store'
import type { DataFiles } from '@/platform/files/files'
import { profileRoot, vaultSettingsKey, workspaceLeafName } from './account-storage-layout'
import {
  readVaultAccounts,
  readVaultSettings,
  writeVaultAccounts,
  writeVaultSettings,
} from './vault-account-records'
import { moveVaultDirectory } from './vault-directory-move'
import { countVisibleEntries } from './visible-entries'

/**
 * Gives one account what earlier builds kept for the device: chat workspaces, preferences and the
 * settings of the notes sync. It may run again at every start.
 */
export async function adoptLeftoverProfile(
  environment: string,
  account: string,
  preferenceKeys: string[],
  files: DataFiles,
): Promise<void> {
  const record = readVaultAccounts(environment)
  const owner = record.legacyClaimedBy ?? record.profileAdoptedBy ?? account
  if (owner !== account) return

  await adoptWorkspace(environment, account, files)
  for (const key of preferenceKeys) copyStorageKeyIfAbsent(key, account)
  adoptVaultSettings(environment, account)
  if (!record.profileAdoptedBy) {
    writeVaultAccounts(environment, { ...record, profileAdoptedBy: account })
  }
}

async function adoptWorkspace(
  environment: string,
  account: string,
  files: DataFiles,
): Promise<void> {
  const leftover = workspaceLeafName(environment)
  const workspace = `${profileRoot(account)}/${leftover}`
  const exists = await files.stat(leftover).catch(() => null)
  if (!exists || (await countVisibleEntries(workspace, files))) return
  await moveVaultDirectory(leftover, workspace, undefined, files).catch((error) =>
    console.warn('[mobile-vault-account] Skipped leftover workspace adopt:', error),
  )
}

/** The old value stays: another account may start from it too. */
function copyStorageKeyIfAbsent(key: string, account: string): void {
  const value = readLocal(key)
  const ownKey = `${key}__${account}`
  if (value === null || readLocal(ownKey) !== null) return
  if (!writeLocal(ownKey, value)) {
    console.warn(`[mobile-vault-account] pref adopt failed for ${key}:`, 'storage is full')
  }
}

/** An account that has its own settings keeps them, unless they only say that nothing is synced. */
export function adoptVaultSettings(environment: string, account: string): void {
  const old = readVaultSettings(environment, null)
  if (!old) return
  const own = readVaultSettings(environment, account)
  const isWanted = !own || (!own.syncEnabled && old.syncEnabled)
  if (isWanted && !writeVaultSettings(environment, account, old)) {
    console.warn('[mobile-vault-account] vault settings adopt failed:', 'storage is full')
    return
  }
  removeLocal(vaultSettingsKey(environment, null))
}
