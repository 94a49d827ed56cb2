import { expect, it, vi } from 'vitest'
import { createMemoryFiles } from '@/platform/files/files.memory'
import { createMemoryHost } from '@/platform/host.memory'
import { SIGNED_OUT } from '../account/auth-records'
import { openTestVault } from './test-vault'

it('lists folders with the files of one kind, and marks what the server has lost', async () => {
  const client = await openTestVault({ 'a/b.md': 'text', 'x.MD': '', 'c.png': 'picture' })
  const lost = { hash: '', size: 4, mtimeMs: 1, remoteMissing: true }
  client.vault.sync.metadata.updateFileState('$DEFAULT_VAULT$', 'a/b.md', lost)
  expect(await client.vaultList('', true, 'md')).toMatchObject([
    { path: 'a', name: 'a', isDirectory: true, remoteMissing: false },
    { path: 'a/b.md', name: 'b.md', size: 4, remoteMissing: true },
  ])
  expect(await client.vaultNoteIndex()).toEqual([{ path: 'a/b.md', basename: 'b', title: 'b' }])
})

it('measures the disk once a minute, for each account anew', async () => {
  const client = await openTestVault({ 'a.md': 'four' })
  const { vaultFS } = client.vault.sync
  const measure = vi.spyOn(vaultFS, 'measureDiskUsage')
  expect(await client.vaultDiskUsage()).toEqual({ totalBytes: 4, fileCount: 1 })
  await client.vaultDiskUsage()
  expect(measure).toHaveBeenCalledTimes(1)
  await Promise.all([client.vaultDiskUsage(true), client.vaultDiskUsage(true)])
  expect(measure).toHaveBeenCalledTimes(2)
  vaultFS.setRootDir('users/u2/vault')
  expect(await client.vaultDiskUsage()).toEqual({ totalBytes: 0, fileCount: 0 })
})

it('lists nothing for somebody who is not signed in', async () => {
  const client = await openTestVault({ 'a.md': 'a' })
  client.account.state = SIGNED_OUT
  await expect(client.vaultList()).rejects.toMatchObject({ code: 'VAULT_LOGIN_REQUIRED' })
})

it('shows texts as texts and tells the kind of everything else', async () => {
  const client = await openTestVault({
    'a.md': '笔',
    'b.png': 'picture',
    odd: 'a\0b',
    plain: 'text',
  })
  expect(await client.readFileForDisplay('a.md')).toMatchObject({ content: '笔', size: 3 })
  const read = vi.spyOn(client.vault.files, 'readFileText')
  expect(await client.readFileForDisplay('b.png')).toMatchObject({
    content: '',
    size: 7,
    binary: true,
    mimeType: 'image/png',
  })
  expect(read).not.toHaveBeenCalled()
  expect(await client.readFileForDisplay('odd')).toMatchObject({
    binary: true,
    mimeType: 'application/octet-stream',
  })
  expect(await client.readFileForDisplay('plain')).toMatchObject({ content: 'text' })
})

it('gives no picture for a missing file, though a phone has a URL for any path', async () => {
  const files = { ...createMemoryFiles(), displayUrl: async (path: string) => `file:///${path}` }
  const client = await openTestVault({ 'img/a.png': 'picture' }, createMemoryHost({ files }))
  expect(await client.vaultGetMediaUrl('img/a.png')).toBe('file:///vault/img/a.png')
  await expect(client.vaultGetMediaUrl('a.png')).rejects.toThrow('no such file')
  await expect(client.vaultReadImage('img')).rejects.toThrow('folder')
})

it('opens a file outside the app, where a script in it reaches nothing of the app', async () => {
  const openFile = vi.fn(async () => undefined)
  const outside = { openInAppBrowser: async () => undefined, openFile }
  const client = await openTestVault({ 'a.svg': '<svg/>' }, createMemoryHost({ outside }))
  await client.vaultOpenPath('a.svg')
  expect(openFile).toHaveBeenCalledWith('vault/a.svg', 'image/svg+xml')
})
