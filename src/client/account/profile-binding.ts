import type { PermissionStore } from '@/engine/permission-store'
import { setAccountScope } from '@/foundation/records/account-scope'
import type { Unsubscribe } from '@/foundation/state/listeners'
import { accountIdOfUser } from '@/vault/accounts/account-storage-layout'
import { VaultAccountManager, type VaultClaimState } from '@/vault/accounts/vault-account-manager'
import type { VaultSyncSettings } from '@/vault/accounts/vault-account-records'
import type { VaultMoveProgress } from '@/vault/accounts/vault-directory-move'
import type { VaultFileSystem } from '@/vault/files/vault-file-system'
import { trafficCounter } from '@/vault/status/traffic-counter'
import type { ChatBook } from '../chats/chat-book'
import type { Vault } from '../notes/vault'
import { APPEARANCE_KEYS, type Appearance } from '../settings/appearance'
import { CHAT_SETTINGS_KEY, type UserSettings } from '../settings/user-settings'
import type { Account } from './account'

const PERMISSION_RULES_KEY = 'orbel_mobile_permissions'

/** Choices made before anybody signed in; the first account on the device takes them over. */
const ADOPTED_KEYS = [...Object.values(APPEARANCE_KEYS), CHAT_SETTINGS_KEY, PERMISSION_RULES_KEY]

const SYNC_OFF: Required<VaultSyncSettings> = {
  syncEnabled: false,
  privateSyncEnabled: false,
  allowCellularSync: false,
}

export interface ProfileBindingMembers {
  getVaultSettings(): Promise<VaultSyncSettings>
  setVaultSettings(settings: VaultSyncSettings): Promise<VaultSyncSettings>
  getVaultClaimStatus(): Promise<VaultClaimState>
  resolveVaultClaim(
    choice: 'claim' | 'skip',
    onProgress?: (progress: VaultMoveProgress) => void,
  ): Promise<VaultClaimState>
  onVaultClaimStatusChanged(listener: (state: VaultClaimState) => void): Unsubscribe
}

interface ProfileParts {
  account: Account
  chats: ChatBook
  appearance: Appearance
  settings: UserSettings
  permissionStore: PermissionStore
  vault: Vault
  /** One folder for each chat. */
  workspaces: VaultFileSystem
}

export function profileBinding(parts: ProfileParts) {
  const { account, chats, appearance, settings, permissionStore, vault, workspaces } = parts
  const { sync } = vault
  const vaultAccounts = new VaultAccountManager(account.environment, sync.vaultFS, sync.metadata)
  const accountId = () => accountIdOfUser(account.state.user)
  const settingsAccountId = () => accountId() ?? vault.claim.accountId

  function configureSync(): void {
    const { accessToken, webUrl = null, litellmUrl } = account.state
    sync.configure({ accessToken, webUrl, litellmUrl, env: account.environment })
  }

  /** At once: what is read or written from now on is the new account's. */
  function changeVault(id: string | null): void {
    sync.metadata.setAccount(id)
    vault.files.setRootDir(id ? vaultAccounts.accountRoot(id) : vaultAccounts.anonymousVaultRoot())
  }

  async function bindVault(): Promise<void> {
    const { epoch } = account
    const claim = await vaultAccounts.applyAccount(accountId())
    if (epoch !== account.epoch) return
    vault.recordClaim(claim)
    vault.tellClaim()
    sync.tellVaultReplaced()
    if (!account.state.accessToken || claim.pendingClaim) {
      await sync.stop()
      return
    }
    configureSync()
    const id = claim.accountId ?? accountId()
    sync.updateSettings(vaultAccounts.loadVaultSettings(id) ?? SYNC_OFF)
  }

  async function adoptLeftoverProfile(id: string): Promise<void> {
    try {
      await vaultAccounts.adoptLeftoverProfileIfNeeded(id, ADOPTED_KEYS)
    } catch (error) {
      console.warn('[Auth] leftover profile adopt failed:', error)
    }
  }

  async function bindEverything(): Promise<void> {
    const epoch = account.beginEpoch()
    const id = accountId()
    setAccountScope(id)
    changeVault(id)
    await chats.load(async () => {
      if (id) await adoptLeftoverProfile(id)
      if (epoch !== account.epoch) return
      workspaces.setRootDir(
        id
          ? vaultAccounts.accountWorkspaceRoot(id)
          : `anonymous/${vaultAccounts.leftoverWorkspaceRoot()}`,
      )
      void workspaces.ensureRoot()
      permissionStore.loadFromKey(account.storageKey(PERMISSION_RULES_KEY))
      appearance.reload()
      settings.reload()
    })
    if (epoch === account.epoch) await bindVault()
  }

  /** Turns everything that is kept per account over to the signed-in one, or to nobody's. */
  function bind(): Promise<void> {
    const binding = bindEverything()
    vault.beginChangesAfter(binding)
    return binding
  }

  const members: ProfileBindingMembers = {
    async getVaultSettings() {
      const stored = vaultAccounts.loadVaultSettings(settingsAccountId())
      return stored
        ? { ...stored, allowCellularSync: stored.allowCellularSync === true }
        : { ...SYNC_OFF }
    },

    async setVaultSettings({ syncEnabled, privateSyncEnabled, allowCellularSync }) {
      const settings: Required<VaultSyncSettings> = {
        syncEnabled,
        privateSyncEnabled,
        allowCellularSync: allowCellularSync === true,
      }
      vaultAccounts.saveVaultSettings(settingsAccountId(), settings)
      if (syncEnabled && account.state.accessToken) configureSync()
      sync.updateSettings(settings)
      return settings
    },

    async getVaultClaimStatus() {
      const { epoch } = account
      const claim = await vaultAccounts.applyAccount(accountId())
      if (epoch === account.epoch) vault.recordClaim(claim)
      return vault.claim
    },

    async resolveVaultClaim(choice, onProgress) {
      const { epoch } = account
      await sync.stop()
      const claim = await vaultAccounts.resolve(accountId(), choice, onProgress)
      if (epoch !== account.epoch) return vault.claim
      vault.recordClaim(claim)
      const isPending = claim.pendingClaim !== null
      console.info(
        `[vault] claim ${choice} done pending=${isPending} root=${vault.files.getRootDir()} path=${claim.vaultPath}`,
      )
      if (!isPending && account.state.accessToken) {
        await bind()
        trafficCounter.start()
      } else {
        await sync.stop()
      }
      vault.tellClaim()
      return vault.claim
    },

    onVaultClaimStatusChanged: vault.onClaimChange,
  }
  return { members, bind }
}
