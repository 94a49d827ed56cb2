import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import type { DataFiles } from '@/platform/files/files'
import { createMemoryFiles } from '@/platform/files/files.memory'
import { VaultFileSystem } from '../files/vault-file-system'
import { SyncMetadataStore } from '../records/metadata-store'
import { DEFAULT_VAULT_ID } from '../wire/messages'
import { VaultAccountManager } from './vault-account-manager'

let files: DataFiles
let storage: Map<string, string>

beforeEach(() => {
  for (const level of ['log', 'info', 'warn'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined)
  }
  files = createMemoryFiles()
  storage = stubLocalStorage()
})

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const synced = { hash: 'h', size: 1, mtimeMs: 1, versionId: 'v1' }

/** A start of the app on the same device. */
function start() {
  const vault = new VaultFileSystem('prod', 'vault', { files, transfer: null })
  const metadata = new SyncMetadataStore('prod', files)
  return { vault, metadata, accounts: new VaultAccountManager('prod', vault, metadata, files) }
}

const pathsOf = async (vault: VaultFileSystem) => (await vault.listFiles()).map(({ path }) => path)

describe('old notes', () => {
  beforeEach(async () => {
    await files.write('vault/a.md', 'a')
    await files.write('vault/b/c.md', 'c')
  })

  it('are offered to an account without notes, and go to the first that claims them', async () => {
    const { accounts, vault } = start()
    const offer = { legacyPath: 'vault', entryCount: 2 }
    expect(await accounts.applyAccount('u1')).toEqual({
      signedIn: true,
      accountId: 'u1',
      vaultPath: 'users/u1/vault',
      pendingClaim: offer,
    })
    expect((await accounts.resolve('u2', 'skip')).pendingClaim).toBeNull()
    expect((await accounts.applyAccount('u1')).pendingClaim).toEqual(offer)

    expect((await accounts.resolve('u1', 'claim')).pendingClaim).toBeNull()
    expect(await pathsOf(vault)).toEqual(['a.md', 'b', 'b/c.md'])
    await files.write('vault/late.md', 'left by an old build')
    expect((await start().accounts.applyAccount('u3')).pendingClaim).toBeNull()
  })

  it('stay on offer after a move that failed', async () => {
    const { rename, copy } = files
    files.rename = files.copy = () => Promise.reject(new Error('disk full'))
    const { accounts } = start()
    await expect(accounts.resolve('u1', 'claim')).rejects.toThrow('disk full')
    Object.assign(files, { rename, copy })
    expect((await start().accounts.applyAccount('u1')).pendingClaim).not.toBeNull()
    expect((await accounts.resolve('u1', 'claim')).pendingClaim).toBeNull()
  })

  it('are not offered to an account that has notes, nor when all of them are hidden', async () => {
    await files.write('users/u1/vault/mine.md', 'mine')
    expect((await start().accounts.applyAccount('u1')).pendingClaim).toBeNull()
    await files.removeFolder('vault', true)
    await files.write('vault/.trash/a.md', 'a')
    expect((await start().accounts.applyAccount('u2')).pendingClaim).toBeNull()
  })

  it('come back into an emptied vault of the account that had claimed them', async () => {
    const first = start()
    await first.accounts.resolve('u1', 'claim')
    first.metadata.updateFileState(DEFAULT_VAULT_ID, 'other.md', synced)
    await first.metadata.whenSaved()
    await files.rename('users/u1/vault', 'vault')
    const { accounts, vault, metadata } = start()
    await accounts.applyAccount('u1')
    expect(await pathsOf(vault)).toEqual(['a.md', 'b', 'b/c.md'])
    // Else the sync would take the other notes for deleted.
    expect(metadata.getAllFiles(DEFAULT_VAULT_ID)).toEqual({})
  })

  it('do not make those of an emptied vault look deleted when the account claims them', async () => {
    const { accounts, metadata } = start()
    await accounts.applyAccount('u1')
    metadata.updateFileState(DEFAULT_VAULT_ID, 'other.md', synced)
    await accounts.resolve('u1', 'claim')
    expect(metadata.getAllFiles(DEFAULT_VAULT_ID)).toEqual({})
  })
})

describe('binding', () => {
  it('forgets what was synced when the notes were removed outside the app', async () => {
    const { accounts, metadata } = start()
    await files.write('users/u1/vault/a.md', 'a')
    await accounts.applyAccount('u1')
    metadata.updateFileState(DEFAULT_VAULT_ID, 'a.md', synced)
    metadata.setSyncSeq(DEFAULT_VAULT_ID, 7)
    await accounts.applyAccount('u1')
    expect(metadata.getSyncSeq(DEFAULT_VAULT_ID)).toBe(7)

    await files.removeFolder('users/u1/vault', true)
    await accounts.applyAccount('u1')
    expect(metadata.getSyncSeq(DEFAULT_VAULT_ID)).toBe(0)
    expect(metadata.getAllFiles(DEFAULT_VAULT_ID)).toEqual({})
  })

  it('keeps what the first sync records while the notes are counted', async () => {
    const { accounts, metadata } = start()
    await accounts.applyAccount('u1')
    const { list } = files
    let counts = 0
    files.list = async (folder) => {
      const entries = await list(folder)
      if (folder === 'users/u1/vault' && ++counts === 2) {
        await files.write('users/u1/vault/a.md', 'a')
        metadata.updateFileState(DEFAULT_VAULT_ID, 'a.md', synced)
      }
      return entries
    }
    await accounts.applyAccount('u1')
    expect(metadata.getFileState(DEFAULT_VAULT_ID, 'a.md')).toMatchObject(synced)
  })

  it('ends with the account that was bound last', async () => {
    const { accounts, vault } = start()
    await Promise.all([accounts.applyAccount('u1'), accounts.applyAccount(null)])
    expect(vault.getRootDir()).toBe('anonymous/vault')
    await Promise.all([accounts.applyAccount(null), accounts.applyAccount('u1')])
    expect(vault.getRootDir()).toBe('users/u1/vault')
  })
})

describe('adoption by the first account', () => {
  const adopt = (account: string) =>
    start().accounts.adoptLeftoverProfileIfNeeded(account, ['orbel_theme_preference', 'other'])
  const [on, off] = [true, false].map((syncEnabled) => ({ syncEnabled, privateSyncEnabled: false }))

  it('takes workspaces and preferences, and leaves the next account without', async () => {
    await files.write('workspace/sessions/s1/a.txt', 'a')
    storage.set('orbel_theme_preference', 'dark')
    storage.set('other', 'old').set('other__u1', 'own')
    await adopt('u1')
    await adopt('u1')
    await adopt('u2')

    expect(await files.readText('users/u1/workspace/sessions/s1/a.txt')).toBe('a')
    expect(storage.get('orbel_theme_preference__u1')).toBe('dark')
    expect(storage.get('other__u1')).toBe('own')
    expect(storage.has('orbel_theme_preference__u2')).toBe(false)
  })

  it.each([
    ['none of its own', null, on, on],
    ['sync off while it was on', off, on, on],
    ['sync on while it was off', on, off, on],
  ])('takes the sync settings with %s', async (_, own, old, expected) => {
    const { accounts } = start()
    if (own) accounts.saveVaultSettings('u1', own)
    storage.set('orbel_vault_settings', JSON.stringify({ settings: old }))
    await adopt('u1')
    expect(accounts.loadVaultSettings('u1')).toEqual(expected)
    expect(storage.has('orbel_vault_settings')).toBe(false)
  })
})
