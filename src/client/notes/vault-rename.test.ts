import { expect, it, vi } from 'vitest'
import { DEFAULT_VAULT_ID } from '@/vault/wire/messages'
import { openTestVault, readTestVault } from './test-vault'

it('renames a note in all links to it, whatever their form', async () => {
  const client = await openTestVault({
    'a/Note.md': 'I am [[Note]]',
    'x.md': '[[note.md#Top]] [[a/Note|the note]] [[Notes]] [it](note.md) `run[0](note)`',
    'x.sync-conflict-phone.md': '[[Note]]',
  })
  expect(await client.vaultRename('a/Note.md', '/b/Other.md')).toEqual({
    oldPath: 'a/Note.md',
    newPath: 'b/Other.md',
    updatedLinks: 4,
  })
  expect(await readTestVault(client)).toEqual({
    'b/Other.md': 'I am [[Other]]',
    'x.md': '[[Other.md#Top]] [[b/Other|the note]] [[Notes]] [it](b/Other.md) `run[0](note)`',
    // The copies of other devices stay as they are.
    'x.sync-conflict-phone.md': '[[Note]]',
  })
})

it('follows what a link led to, also where another note has the same name', async () => {
  const client = await openTestVault({
    'home/Tasks.md': '',
    'home/week.md': '[[Tasks]] [these](Tasks.md#Top) [[work/Tasks]] [those](../work/Tasks.md#Top)',
    'work/Tasks.md': '[[Tasks]] [up](Tasks.md) [[top]]',
    'home/log.md': '[[top]]',
    'log/log.md': '[[top]]',
    'top.md': '',
    // Nobody knows which tasks it means.
    'year.md': '[[Tasks]] [[week]]',
  })
  await client.vaultRename('work/Tasks.md', 'work/Done.md')
  await client.vaultRename('home/week.md', 'home/Done.md')
  await client.vaultRename('top.md', 'log.md')
  expect(await readTestVault(client)).toEqual({
    'home/Tasks.md': '',
    'home/Done.md': '[[Tasks]] [these](Tasks.md#Top) [[../work/Done]] [those](../work/Done.md#Top)',
    'work/Done.md': '[[Done]] [up](Done.md) [[log]]',
    'home/log.md': '[[../log]]',
    'log/log.md': '[[../log]]',
    'log.md': '',
    'year.md': '[[Tasks]] [[home/Done]]',
  })
})

it('reads links as the app opens them: letter case can matter, and where their note was', async () => {
  const client = await openTestVault({
    'Plan.md': '[[plan]] [[Plan]]',
    'plan.md': '',
    'a/Note.md': 'I am [[Note]]',
    'b/Note.md': '',
  })
  await client.vaultRename('Plan.md', 'Trip.md')
  await client.vaultRename('a/Note.md', 'b/Other.md')
  expect(await readTestVault(client)).toEqual({
    'Trip.md': '[[plan]] [[Trip]]',
    'plan.md': '',
    'b/Other.md': 'I am [[Other]]',
    'b/Note.md': '',
  })
})

it('renames a note in links that write its accent as a letter of its own', async () => {
  const client = await openTestVault({ 'Café.md': '', 'x.md': '[[Cafe\u0301]] [[Cafe]]' })
  await client.vaultRename('Café.md', 'Bar.md')
  expect((await readTestVault(client))['x.md']).toBe('[[Bar]] [[Cafe]]')
})

it('renames a folder in the links to what is in it', async () => {
  const client = await openTestVault({
    'work/a.md': '[[work/b]]',
    'work/b.md': '',
    'c.md': '[[work/a]]',
  })
  await client.vaultRename('work', 'job')
  expect(await readTestVault(client)).toEqual({
    'job/a.md': '[[b]]',
    'job/b.md': '',
    'c.md': '[[job/a]]',
  })
})

it('never replaces another file, but lets the letter case change', async () => {
  const client = await openTestVault({
    'plan.md': 'mine',
    'idea.md': 'theirs',
    'Idea.md': 'another',
  })
  for (const taken of ['idea.md', 'Idea.md']) {
    await expect(client.vaultRename('plan.md', taken)).rejects.toThrow('already exists')
  }
  await expect(client.vaultRename('idea.md', 'Idea.md')).rejects.toThrow('already exists')
  await client.vaultRename('plan.md', 'Plan.md')
  expect(await readTestVault(client)).toEqual({
    'Plan.md': 'mine',
    'idea.md': 'theirs',
    'Idea.md': 'another',
  })
})

it('saves what an open editor still holds before the note moves away under it', async () => {
  const client = await openTestVault({ 'plan.md': 'old' })
  client.vault.files.unsavedTexts.hold('plan.md', {
    save: async () => void (await client.vaultWrite('plan.md', 'new')),
    drop: () => undefined,
  })
  await client.vaultRename('plan.md', 'idea.md')
  expect(await readTestVault(client)).toEqual({ 'idea.md': 'new' })
})

it('puts a conflict copy in the place of its note, for the server too', async () => {
  const client = await openTestVault({
    'plan.md': 'from the server',
    'plan.sync-conflict-phone.md': 'chosen',
  })
  const { metadata } = client.vault.sync
  metadata.updateFileState(DEFAULT_VAULT_ID, 'plan.md', {
    hash: 'h',
    size: 15,
    mtimeMs: 1,
    versionId: 'v7',
  })
  const promoted = await client.vaultPromoteConflictCopy('plan.sync-conflict-phone.md')
  expect(promoted).toEqual({ path: 'plan.md' })
  expect(await readTestVault(client)).toEqual({ 'plan.md': 'chosen' })
  expect(metadata.getFileState(DEFAULT_VAULT_ID, 'plan.md')).toMatchObject({
    versionId: 'v7',
    replaceCanonical: true,
  })
})

it.each([
  ['plan.md', 'Not a sync conflict copy.'],
  ['.sync-conflict-x', 'Could not derive canonical path from conflict copy.'],
  [
    'folder.sync-conflict-x',
    'Canonical path is a directory; cannot promote conflict copy over it.',
  ],
])('does not promote %s', async (path, message) => {
  const client = await openTestVault({ 'folder/a.md': 'a', 'folder.sync-conflict-x': 'copy' })
  await expect(client.vaultPromoteConflictCopy(path)).rejects.toThrow(message)
  expect(await readTestVault(client)).toMatchObject({ 'folder/a.md': 'a' })
})

it('changes nothing but the links in the files that it writes', async () => {
  const client = await openTestVault({
    'a.md': '',
    'b.md': '\ufeff# [[a]]\r\n\n[[a]] \r',
    'lost-sign.md': 'M\ufffdller: [[a]]',
  })
  const oldWindows = Uint8Array.from('M\xfcller: [[a]]', (letter) => letter.charCodeAt(0))
  await client.vault.files.writeFile('old-windows.md', oldWindows)
  await client.vaultRename('a.md', 'c.md')
  expect(await readTestVault(client)).toMatchObject({
    'b.md': '\ufeff# [[c]]\r\n\n[[c]] \r',
    'lost-sign.md': 'M\ufffdller: [[c]]',
  })
  expect(await client.vault.files.readFile('old-windows.md')).toEqual(oldWindows)
})

it('keeps what arrives in a note while the links in it are being renamed', async () => {
  const client = await openTestVault({ 'a.md': '', 'b.md': '[[a]]' })
  const { vaultFS } = client.vault.sync
  const readAll = vaultFS.readFileTexts.bind(vaultFS)
  vi.spyOn(vaultFS, 'readFileTexts').mockImplementation(async (paths) => {
    const texts = await readAll(paths)
    await vaultFS.writeFileText('b.md', '[[a]] and news')
    return texts
  })
  await client.vaultRename('a.md', 'c.md')
  expect(await readTestVault(client)).toMatchObject({ 'b.md': '[[c]] and news' })
})
