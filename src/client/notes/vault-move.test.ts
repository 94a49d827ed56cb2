import { expect, it, vi } from 'vitest'
import { DEFAULT_VAULT_ID } from '@/vault/wire/messages'
import { openTestVault, readTestVault, type TestVault } from './test-vault'

it('moves a note with its picture and keeps every link right', async () => {
  const client = await openTestVault({
    'notes/plan.md': '![](img/a.png) [list](todo.md)',
    'notes/img/a.png': 'picture',
    'notes/todo.md': 'See [the plan](plan.md) and ![[img/a.png]]',
    'diary.md': '[[notes/plan|Plan]], [[plan]]',
  })
  const wake = vi.spyOn(client.vault.sync, 'triggerSync')
  expect(await client.vaultMovePreview('notes/plan.md', 'archive')).toMatchObject({
    newPath: 'archive/plan.md',
    eligibleReferences: ['notes/img/a.png', 'notes/todo.md'],
    defaultCheckedReferences: ['notes/img/a.png'],
    destinationExists: false,
  })

  const result = await client.vaultMove({
    sourcePath: 'notes/plan.md',
    targetDir: 'archive',
    moveReferences: ['notes/img/a.png'],
  })

  expect(await readTestVault(client)).toEqual({
    'archive/plan.md': '![](img/a.png) [list](../notes/todo.md)',
    'archive/img/a.png': 'picture',
    'notes/todo.md': 'See [the plan](../archive/plan.md) and ![[../archive/img/a.png]]',
    'diary.md': '[[archive/plan|Plan]], [[plan]]',
  })
  expect(result).toMatchObject({
    movedReferences: [{ oldPath: 'notes/img/a.png', newPath: 'archive/img/a.png' }],
    keptReferences: ['notes/todo.md'],
    removedEmptyDirs: ['notes/img'],
  })
  expect(wake).toHaveBeenCalledTimes(1)
})

it.each<[string, (client: TestVault) => Promise<unknown>]>([
  [
    'a moved note and its picture',
    (client) =>
      client.vaultMove({
        sourcePath: 'a/plan.md',
        targetDir: 'b/a',
        moveReferences: ['a/deep/x.png'],
      }),
  ],
  [
    'all of a moved folder',
    (client) => client.vaultMove({ sourcePath: 'a', targetDir: 'b', moveReferences: [] }),
  ],
  ['all of a renamed folder', (client) => client.vaultRename('a', 'b/a')],
])('tells the sync that %s went away from here', async (_, move) => {
  const client = await openTestVault({ 'a/plan.md': '![](deep/x.png)', 'a/deep/x.png': 'picture' })
  const { metadata } = client.vault.sync
  const synced = { hash: 'h', size: 1, mtimeMs: 1, versionId: 'v1' }
  for (const path of ['a/plan.md', 'a/deep/x.png']) {
    metadata.updateFileState(DEFAULT_VAULT_ID, path, synced)
  }
  await move(client)
  for (const path of ['a/plan.md', 'a/deep/x.png']) {
    // Otherwise it would come back when the vault is empty later on.
    expect(metadata.getFileState(DEFAULT_VAULT_ID, path)).toMatchObject({
      versionId: 'v1',
      pendingRemoteDelete: true,
    })
    expect(metadata.getFileState(DEFAULT_VAULT_ID, `b/${path}`)).toMatchObject({ hash: 'h' })
  }
})

it('leaves a picture where it is when the destination has another one of its name', async () => {
  const client = await openTestVault({
    'notes/plan.md': '![](a.png) ![](deep/b.png)',
    'notes/todo.md': '![[a.png]]',
    'notes/a.png': 'mine',
    'notes/deep/b.png': 'below the destination',
    'a.png': 'theirs',
  })
  const result = await client.vaultMove({
    sourcePath: 'notes/plan.md',
    targetDir: '',
    moveReferences: ['notes/a.png'],
  })
  expect(result.keptReferences).toEqual(['notes/a.png', 'notes/deep/b.png'])
  expect(await readTestVault(client)).toMatchObject({
    'plan.md': '![](notes/a.png) ![](notes/deep/b.png)',
    'notes/todo.md': '![[a.png]]',
    'notes/a.png': 'mine',
    'a.png': 'theirs',
  })
})

it('moves a folder whole, hidden files too, and mends only the links that would break', async () => {
  const client = await openTestVault({
    'work/trip/day.md': '[next](next.md) [[work/trip/next]] [map](../map.md)',
    'work/trip/next.md': '[[work/map]]',
    'work/trip/.order': 'day, next',
    'work/map.md': '[day](trip/day.md)',
  })
  await client.vaultMove({ sourcePath: 'work/trip', targetDir: 'old/2026', moveReferences: [] })
  expect(await readTestVault(client)).toEqual({
    'old/2026/trip/day.md': '[next](next.md) [[next]] [map](../../../work/map.md)',
    'old/2026/trip/next.md': '[[work/map]]',
    'work/map.md': '[day](../old/2026/trip/day.md)',
  })
  expect(await client.vault.files.readFileText('old/2026/trip/.order')).toBe('day, next')
  expect(await client.vault.files.exists('work/trip')).toBe(false)
})

it.each([
  ['a/x.md', 'a', 'The item is already in the target directory.'],
  ['a/x.md', 'b', 'A file or folder with the same name already exists in the destination.'],
  ['a', 'a/inner', 'A folder cannot go into itself.'],
  ['a/Inbox', '', '"Inbox" is a built-in vault folder name'],
])('refuses to move %s to "%s"', async (sourcePath, targetDir, message) => {
  const texts = { 'a/x.md': 'mine', 'b/x.md': 'theirs', 'a/Inbox': 'a file' }
  const client = await openTestVault(texts)
  const move = client.vaultMove({ sourcePath, targetDir, moveReferences: [] })
  await expect(move).rejects.toThrow(message)
  expect(await readTestVault(client)).toEqual(texts)
})
