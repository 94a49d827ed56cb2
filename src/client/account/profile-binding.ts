import { setAccountScope } from '@/foundation/records/account-scope'
import type { Unsubscribe } from '@/foundation/state/listeners'
import { accountIdOfUser } from '@/vault/accounts/account-storage-layout'
import type { VaultClaimState } from '@/vault/accounts/vault-account-manager'
import type { VaultSyncSettings } from '@/vault/accounts/vault-account-records'
import type { VaultMoveProgress } from '@/vault/accounts/vault-directory-move'
import { trafficCounter } from '@/vault/status/traffic-counter'
import type { MobileClient } from '../mobile-client'
import {
  COLOR_PALETTE_KEY,
  LOCALE_PREFERENCE_KEY,
  THEME_PREFERENCE_KEY,
} from '../settings/preference-records'
import { CHAT_SETTINGS_KEY } from '../settings/user-settings'

const PERMISSION_RULES_KEY = 'orbel_mobile_permissions'

/** Choices made before anybody signed in; the first account on the device takes them over. */
const ADOPTED_KEYS = [
  LOCALE_PREFERENCE_KEY,
  COLOR_PALETTE_KEY,
  THEME_PREFERENCE_KEY,
  CHAT_SETTINGS_KEY,
  PERMISSION_RULES_KEY,
]

const SYNC_OFF: VaultSyncSettings = {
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
  /** Turns everything that is kept per account over to the signed-in one, or to nobody's. */
  _bindAccountProfile(): Promise<void>
  _bindVaultAccount(): Promise<void>
}

export function profileBindingMembers(
  client: Pick<
    MobileClient,
    | 'account'
    | 'accountEpoch'
    | 'authState'
    | 'chats'
    | 'currentEnv'
    | 'noteChanges'
    | 'permissionStore'
    | 'syncManager'
    | 'vaultAccount'
    | 'vaultClaim'
    | 'vaultClaimListeners'
    | 'workspaceFS'
    | '_accountStorageKey'
    | '_loadLocale'
    | '_loadTheme'
    | '_notifySessionsListChanged'
  >,
): ProfileBindingMembers {
  const accountId = () => accountIdOfUser(client.authState.user)
  const settingsAccountId = () => accountId() ?? client.vaultClaim.accountId

  function configureSync(): void {
    const { accessToken, webUrl = null, litellmUrl } = client.authState
    client.syncManager.configure({ accessToken, webUrl, litellmUrl, env: client.currentEnv })
  }

  /** At once: what is read or written from now on is the new account's. */
  function changeVault(account: string | null): void {
    const { metadata, vaultFS } = client.syncManager
    metadata.setAccount(account)
    vaultFS.setRootDir(
      account ? client.vaultAccount.accountRoot(account) : client.vaultAccount.anonymousVaultRoot(),
    )
  }

  async function bindVaultAccount(): Promise<void> {
    const epoch = client.accountEpoch
    const claim = await client.vaultAccount.applyAccount(accountId())
    if (epoch !== client.accountEpoch) return
    client.vaultClaim = claim
    try {
      client.vaultClaimListeners.notify(claim)
    } catch (error) {
      console.error('[vault] A listener failed while the account changed:', error)
    }
    client.syncManager.noteVaultReplaced()
    if (!client.authState.accessToken || claim.pendingClaim) {
      await client.syncManager.stop()
      return
    }
    configureSync()
    const account = claim.accountId ?? accountId()
    client.syncManager.updateSettings(client.vaultAccount.loadVaultSettings(account) ?? SYNC_OFF)
  }

  async function adoptLeftoverProfile(account: string): Promise<void> {
    try {
      await client.vaultAccount.adoptLeftoverProfileIfNeeded(account, ADOPTED_KEYS)
    } catch (error) {
      console.warn('[Auth] leftover profile adopt failed:', error)
    }
  }

  async function bindEverything(): Promise<void> {
    const epoch = client.account.beginEpoch()
    const account = accountId()
    setAccountScope(account)
    changeVault(account)
    await client.chats.load(async () => {
      if (account) await adoptLeftoverProfile(account)
      if (epoch !== client.accountEpoch) return
      client.workspaceFS.setRootDir(
        account
          ? client.vaultAccount.accountWorkspaceRoot(account)
          : `anonymous/${client.vaultAccount.leftoverWorkspaceRoot()}`,
      )
      void client.workspaceFS.ensureRoot()
      client.permissionStore.loadFromKey(client._accountStorageKey(PERMISSION_RULES_KEY))
      client._loadLocale()
      client._loadTheme()
    })
    if (epoch !== client.accountEpoch) return
    client._notifySessionsListChanged()
    await bindVaultAccount()
  }

  function bindAccountProfile(): Promise<void> {
    const binding = bindEverything()
    client.noteChanges.beginAfter(binding)
    return binding
  }

  return {
    async getVaultSettings() {
      const stored = client.vaultAccount.loadVaultSettings(settingsAccountId())
      return stored
        ? { ...stored, allowCellularSync: stored.allowCellularSync === true }
        : { ...SYNC_OFF }
    },

    async setVaultSettings({ syncEnabled, privateSyncEnabled, allowCellularSync }) {
      const settings: VaultSyncSettings = {
        syncEnabled,
        privateSyncEnabled,
        allowCellularSync: allowCellularSync === true,
      }
      client.vaultAccount.saveVaultSettings(settingsAccountId(), settings)
      if (syncEnabled && client.authState.accessToken) configureSync()
      client.syncManager.updateSettings(settings)
      return settings
    },

    async getVaultClaimStatus() {
      const epoch = client.accountEpoch
      const claim = await client.vaultAccount.applyAccount(accountId())
      if (epoch === client.accountEpoch) client.vaultClaim = claim
      return client.vaultClaim
    },

    async resolveVaultClaim(choice, onProgress) {
      const epoch = client.accountEpoch
      await client.syncManager.stop()
      const claim = await client.vaultAccount.resolve(accountId(), choice, onProgress)
      if (epoch !== client.accountEpoch) return client.vaultClaim
      client.vaultClaim = claim
      const isPending = client.vaultClaim.pendingClaim !== null
      console.info(
        `[vault] claim ${choice} done pending=${isPending} root=${client.syncManager.vaultFS.getRootDir()} path=${client.vaultClaim.vaultPath}`,
      )
      if (!isPending && client.authState.accessToken) {
        await bindAccountProfile()
        trafficCounter.start()
      } else {
        await client.syncManager.stop()
      }
      client.vaultClaimListeners.notify(client.vaultClaim)
      return client.vaultClaim
    },

    onVaultClaimStatusChanged: client.vaultClaimListeners.add,
    _bindAccountProfile: bindAccountProfile,
    _bindVaultAccount: bindVaultAccount,
  }
}
