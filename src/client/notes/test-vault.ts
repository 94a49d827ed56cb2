import { vi } from 'vitest'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { SyncManager } from '@/vault/sync/manager'
import { type AuthState, SIGNED_OUT } from '../account/auth-records'
import { Vault } from './vault'
import { vaultListingMembers } from './vault-listing'
import { vaultMoveMembers } from './vault-move'
import { vaultReadingMembers } from './vault-reading'
import { vaultRenameMembers } from './vault-rename'
import { vaultSearchMembers } from './vault-search'
import { agentNotes, vaultWritingMembers } from './vault-writing'

export type TestVault = Awaited<ReturnType<typeof openTestVault>>

/** For tests: the client's notes, with these texts by their paths, for somebody who is signed in. */
export async function openTestVault(texts: Record<string, string>, host = createMemoryHost()) {
  vi.spyOn(console, 'info').mockImplementation(() => undefined)
  setHost(host)
  const user = { id: 'u1', username: 'ada', isAdmin: false, credit: 0, credits: { total: 0 } }
  const account: { state: AuthState } = { state: { ...SIGNED_OUT, user } }
  const vault = new Vault(account, new SyncManager('prod'))
  const listing = vaultListingMembers(vault)
  for (const [path, text] of Object.entries(texts)) await vault.files.writeFileText(path, text)
  return {
    account,
    vault,
    syncManager: vault.sync,
    agent: agentNotes(vault),
    ...listing,
    ...vaultReadingMembers(vault),
    ...vaultWritingMembers(vault),
    ...vaultRenameMembers(vault),
    ...vaultMoveMembers(vault),
    ...vaultSearchMembers(vault, listing),
  }
}

/** All files of the vault by their paths, as they are in the store. */
export async function readTestVault({ vault }: TestVault): Promise<Record<string, string>> {
  const files = (await vault.files.listFiles()).filter((entry) => !entry.isDirectory)
  const texts = files.map(async ({ path }) => [path, await vault.files.readFileText(path)])
  return Object.fromEntries(await Promise.all(texts))
}
