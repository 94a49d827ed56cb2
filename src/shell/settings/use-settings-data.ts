import { useEffect, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { type Loaded, useLoad } from '@/foundation/async/use-load'
import {
  type ChatSettings,
  type HarnessSettings,
  normalizeChatSettings,
  normalizeHarnessSettings,
} from '@/foundation/records/client-settings'
import type { SyncStatus } from '@/vault/status/facts'

/** Shows the changed value at once and stores it; nobody waits for storage. */
function save<Value>(loaded: Loaded<Value>, value: Value, store: (value: Value) => unknown): void {
  loaded.setData(value)
  void store(value)
}

/**
 * What several settings screens show. Anything that other screens can change, or a sign-in loads
 * late, is read again whenever the settings come into sight.
 */
export function useSettingsData(active: boolean) {
  const client = useClient()
  const chat = useLoad('chat', () => client.getChatSettings())
  const harness = useLoad('harness', () => client.getHarnessSettings())
  const permissions = useLoad('permissions', () => client.getPermissionSummary())
  const deletion = useLoad('deletion', async () => {
    const answer = await client.getAccountDeletionRequest()
    // A request that is pending must not look withdrawn while the server can't be asked.
    if (!answer.ok) throw new Error(answer.error)
    return answer.request
  })
  const sync = useSyncStatus()
  const vault = useLoad('vault', () => client.getVaultSettings())

  const { reload: reloadVault } = vault
  const { reload: reloadPermissions } = permissions
  const { reload: reloadChat } = chat
  const { reload: reloadHarness } = harness
  useEffect(() => {
    if (!active) return
    void client.refreshUserData()
    for (const reload of [reloadVault, reloadPermissions, reloadChat, reloadHarness]) void reload()
    return client.onVaultClaimStatusChanged(() => void reloadVault())
  }, [active, client, reloadChat, reloadHarness, reloadPermissions, reloadVault])

  return {
    chat: chat.data ?? normalizeChatSettings(),
    saveChat: (change: Partial<ChatSettings>) =>
      save(chat, normalizeChatSettings({ ...chat.data, ...change }), client.setChatSettings),
    harness: harness.data ?? normalizeHarnessSettings(),
    saveHarness: (settings: Partial<HarnessSettings>) =>
      save(harness, normalizeHarnessSettings(settings), client.setHarnessSettings),
    permissions,
    deletion,
    vault,
    sync,
  }
}

export type SettingsData = ReturnType<typeof useSettingsData>

/** Undefined until it is known. */
function useSyncStatus(): SyncStatus | undefined {
  const client = useClient()
  const [status, setStatus] = useState<SyncStatus>()
  useEffect(() => {
    void client.getVaultSyncStatus().then(setStatus)
    return client.onVaultSyncStatusChanged(setStatus)
  }, [client])
  return status
}
