import { expect, it, vi } from 'vitest'
import { createMemoryFiles } from '@/platform/files/files.memory'
import { createMemoryHost } from '@/platform/host.memory'
import { VaultClaimPendingError } from '@/vault/accounts/vault-errors'
import { SyncMetadataStore } from '@/vault/records/metadata-store'
import { DEFAULT_VAULT_ID } from '@/vault/wire/messages'
import { openTestVault, readTestVault } from './test-vault'

it('names a new note or folder after what is there, in any letter case', async () => {
  const client = await openTestVault({ 'a/Untitled.md': '', 'a/untitled 1.md': '' })
  expect(await client.vaultCreateUntitled('a', 'file')).toEqual({ path: 'a/Untitled 2.md' })
  expect(await client.vaultCreateUntitled('/a/', 'folder')).toEqual({ path: 'a/Untitled' })
})

it('copies any file beside itself under a free name', async () => {
  const client = await openTestVault({ 'a/b.md': 'text', 'a/b copy.md': '', 'a/c.png': 'picture' })
  expect(await client.vaultDuplicate('a/b.md')).toBe('a/b copy 2.md')
  expect(await client.vaultDuplicate('a/c.png')).toBe('a/c.png copy')
  expect(await readTestVault(client)).toMatchObject({
    'a/b copy 2.md': 'text',
    'a/c.png copy': 'picture',
  })
})

it('refuses every change while older notes wait to be claimed', async () => {
  const client = await openTestVault({ 'a.md': 'a' })
  const pendingClaim = { legacyPath: 'vault', entryCount: 3 }
  client.vault.recordClaim({ ...client.vault.claim, pendingClaim })
  for (const change of [
    () => client.vaultWrite('b.md', 'b'),
    () => client.vaultWriteBytes('b.png', btoa('b')),
    () => client.vaultMkdir('b'),
    () => client.vaultCreateUntitled('', 'file'),
    () => client.vaultDelete('a.md'),
    () => client.vaultDuplicate('a.md'),
    () => client.vaultRename('a.md', 'b.md'),
    () => client.vaultMove({ sourcePath: 'a.md', targetDir: 'b', moveReferences: [] }),
    () => client.agent.write('b.md', 'b', undefined),
  ]) {
    await expect(change()).rejects.toThrow(VaultClaimPendingError)
  }
  expect(await readTestVault(client)).toEqual({ 'a.md': 'a' })
})

it('makes no file or folder in the place of a built-in folder', async () => {
  const client = await openTestVault({})
  await expect(client.vaultWrite('/Inbox', 'x')).rejects.toThrow(
    '"Inbox" is a built-in vault folder',
  )
  await expect(client.vaultMkdir('miniprog')).rejects.toThrow('built-in vault folder')
  await client.vaultWrite('Inbox/today.md', 'x')
})

it('reports a deletion to the sync only when the file is gone', async () => {
  const files = createMemoryFiles()
  const client = await openTestVault({ 'a.md': 'a', 'b.md': 'b' }, createMemoryHost({ files }))
  const { vault } = client
  const report = vi.spyOn(vault.sync, 'noteLocalPathRemoved')
  const lastWords = { save: vi.fn(async () => undefined), drop: vi.fn() }
  vault.files.unsavedTexts.hold('a.md', lastWords)

  vi.spyOn(vault.files, 'deleteFile').mockRejectedValueOnce(new Error('The disk is gone'))
  const deletion = client.agent.remove('a.md')
  await expect(deletion).rejects.toThrow('The disk is gone')
  expect(report).not.toHaveBeenCalled()
  expect(lastWords.save).toHaveBeenCalled()
  expect(lastWords.drop).not.toHaveBeenCalled()

  await client.agent.remove('a.md')
  expect(report).toHaveBeenCalledWith('a.md', false)
  expect(lastWords.drop).toHaveBeenCalled()
})

it('takes what is still in an editor into account when an agent writes, and in a copy', async () => {
  const client = await openTestVault({ 'a.md': 'old' })
  const { files } = client.vault
  const save = vi.fn(() => files.writeFileText('a.md', 'typed'))
  files.unsavedTexts.hold('a.md', { save, drop: () => undefined })
  await client.vaultDuplicate('a.md')
  expect(await readTestVault(client)).toEqual({ 'a.md': 'typed', 'a copy.md': 'typed' })
  save.mockClear()
  await client.agent.write('a.md', 'by the agent', 'typed')
  expect(save).toHaveBeenCalledOnce()
  expect(await files.readFileText('a.md')).toBe('by the agent')
})

it('knows of a deletion even when the app is killed right after it', async () => {
  const files = createMemoryFiles()
  const client = await openTestVault({ 'a.md': 'a' }, createMemoryHost({ files }))
  const { metadata } = client.vault.sync
  await metadata.whenReady()
  metadata.updateFileState(DEFAULT_VAULT_ID, 'a.md', { hash: 'h', size: 1, mtimeMs: 1 })
  await metadata.whenSaved()
  await client.vaultDelete('a.md')

  const nextStart = new SyncMetadataStore('prod', files)
  await nextStart.whenReady()
  expect(nextStart.getFileState(DEFAULT_VAULT_ID, 'a.md')).toMatchObject({ deleted: true })
})

it('tells of every change, an agent’s too, and of a move before the links are rewritten', async () => {
  const client = await openTestVault({ 'a.md': 'a', 'b.md': '[[a]]' })
  const told: unknown[] = []
  client.vault.sync.onFilesChanged((change) => told.push(change))
  await client.vaultMkdir('new')
  await client.agent.write('new/c.md', 'c', undefined)
  await client.vaultRename('a.md', 'd.md')
  await client.vaultDuplicate('d.md')
  await client.vaultDelete('new', true)
  expect(told).toEqual([
    { type: 'written', path: 'new' },
    { type: 'written', path: 'new/c.md' },
    { type: 'moved', path: 'a.md', newPath: 'd.md' },
    { type: 'written', path: 'b.md' },
    { type: 'written', path: 'd copy.md' },
    { type: 'removed', path: 'new' },
  ])
})
