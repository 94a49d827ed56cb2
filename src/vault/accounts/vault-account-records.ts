import { readLocalJson, writeLocal } from '@/foundation/state/local-store'
import { asPlainObject, isRecord, nonEmptyTrimmed } from '@/foundation/values/json-values'
import { vaultAccountsKey, vaultSettingsKey } from './account-storage-layout'

/** What the accounts of this device made of the notes and chats from the time before accounts. */
interface VaultAccountsRecord {
  /** The account that took the old notes; no other is offered them. */
  legacyClaimedBy: string | null
  /** The first account, which got the old workspaces and preferences. */
  profileAdoptedBy: string | null
  /** Accounts that did not want the old notes. */
  skipped: Set<string>
}

/** How an account wants its notes synced. */
export interface VaultSyncSettings {
  syncEnabled: boolean
  /** Contents travel over the encrypted channel instead of plain file transfers. */
  privateSyncEnabled: boolean
  allowCellularSync?: boolean
}

export function readVaultAccounts(environment: string): VaultAccountsRecord {
  const stored = asPlainObject(readLocalJson(vaultAccountsKey(environment)))
  const skipped = Object.entries(asPlainObject(stored?.skipped) ?? {})
  return {
    legacyClaimedBy: nonEmptyTrimmed(stored?.legacyClaimedBy) ?? null,
    profileAdoptedBy: nonEmptyTrimmed(stored?.profileAdoptedBy) ?? null,
    skipped: new Set(skipped.filter(([, isSkipped]) => isSkipped).map(([account]) => account)),
  }
}

export function writeVaultAccounts(environment: string, record: VaultAccountsRecord): void {
  const skipped = Object.fromEntries([...record.skipped].map((account) => [account, true]))
  writeLocal(vaultAccountsKey(environment), JSON.stringify({ ...record, skipped }))
}

/** Some earlier builds stored the settings inside a record. */
export function readVaultSettings(
  environment: string,
  account: string | null,
): VaultSyncSettings | null {
  const stored = readLocalJson(vaultSettingsKey(environment, account))
  if (isVaultSyncSettings(stored)) return stored
  const inner = asPlainObject(stored)?.settings
  return isVaultSyncSettings(inner) ? inner : null
}

/** Says whether the settings are now stored. */
export function writeVaultSettings(
  environment: string,
  account: string,
  settings: VaultSyncSettings,
): boolean {
  return writeLocal(vaultSettingsKey(environment, account), JSON.stringify(settings))
}

function isVaultSyncSettings(value: unknown): value is VaultSyncSettings {
  return (
    isRecord(value) &&
    typeof value.syncEnabled === 'boolean' &&
    typeof value.privateSyncEnabled === 'boolean' &&
    ['boolean', 'undefined'].includes(typeof value.allowCellularSync)
  )
}
