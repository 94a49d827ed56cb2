import { vi } from 'vitest'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { SyncManager } from '@/vault/sync/manager'
import type { MobileClient } from '../mobile-client'
import { openOutsideMembers } from './open-outside'
import { vaultListingMembers } from './vault-listing'
import { vaultMoveMembers } from './vault-move'
import { vaultReadingMembers } from './vault-reading'
import { vaultRenameMembers } from './vault-rename'
import { vaultSearchMembers } from './vault-search'
import { vaultWritingMembers } from './vault-writing'

/** For tests: the client's notes, with these texts by their paths, for somebody who is signed in. */
export async function openTestVault(texts: Record<string, string>, host = createMemoryHost()) {
  vi.spyOn(console, 'info').mockImplementation(() => undefined)
  setHost(host)
  const syncManager = new SyncManager('prod')
  const client = {
    syncManager,
    authState: { user: { id: 'u1' } },
    vaultClaim: { signedIn: true, accountId: 'u1', vaultPath: 'vault', pendingClaim: null },
    vaultDiskUsageCache: null,
    vaultDiskUsageInflight: null,
  } as MobileClient
  Object.assign(client, openOutsideMembers(client))
  Object.assign(client, vaultListingMembers(client), vaultReadingMembers(client))
  Object.assign(client, vaultWritingMembers(client), vaultRenameMembers(client))
  Object.assign(client, vaultMoveMembers(client), vaultSearchMembers(client))
  for (const [path, text] of Object.entries(texts)) {
    await syncManager.vaultFS.writeFileText(path, text)
  }
  return client
}

/** All files of the vault by their paths, as they are in the store. */
export async function readTestVault(client: MobileClient): Promise<Record<string, string>> {
  const { vaultFS } = client.syncManager
  const files = (await vaultFS.listFiles()).filter((entry) => !entry.isDirectory)
  const texts = files.map(async ({ path }) => [path, await vaultFS.readFileText(path)])
  return Object.fromEntries(await Promise.all(texts))
}
