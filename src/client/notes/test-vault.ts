import { vi } from 'vitest'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { SyncManager } from '@/vault/sync/manager'
import { type AuthState, SIGNED_OUT } from '../account/auth-records'
import { noteMembers } from './note-members'
import { Vault } from './vault'
import { agentNotes } from './vault-writing'

export type TestVault = Awaited<ReturnType<typeof openTestVault>>

/** For tests: the client's notes, with these texts by their paths, for somebody who is signed in. */
export async function openTestVault(texts: Record<string, string>, host = createMemoryHost()) {
  vi.spyOn(console, 'info').mockImplementation(() => undefined)
  setHost(host)
  const user = { id: 'u1', username: 'ada', isAdmin: false, credit: 0, credits: { total: 0 } }
  const account: { state: AuthState } = { state: { ...SIGNED_OUT, user } }
  const vault = new Vault(account, new SyncManager('prod'))
  for (const [path, text] of Object.entries(texts)) await vault.files.writeFileText(path, text)
  return { account, vault, agent: agentNotes(vault), ...noteMembers(vault) }
}

/** All files of the vault by their paths, as they are in the store. */
export async function readTestVault({ vault }: TestVault): Promise<Record<string, string>> {
  const files = (await vault.files.listFiles()).filter((entry) => !entry.isDirectory)
  const texts = files.map(async ({ path }) => [path, await vault.files.readFileText(path)])
  return Object.fromEntries(await Promise.all(texts))
}
