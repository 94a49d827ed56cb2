import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { DataFiles } from '@/platform/files/files'
import { createMemoryFiles } from '@/platform/files/files.memory'
import { VaultFileSystem } from './vault-file-system'

let files: DataFiles
let vault: VaultFileSystem

beforeEach(() => {
  files = createMemoryFiles()
  vault = new VaultFileSystem('prod', 'vault', { files, transfer: null })
  vault.setRootDir('/users/u1/vault/')
})

afterEach(() => {
  vi.restoreAllMocks()
})

const paths = async (folder?: string) => (await vault.listFiles(folder)).map(({ path }) => path)

describe('the root', () => {
  it.each([
    ['users/u1/vault', 'stage', 'users/u1/vault-stage'],
    ['users/u1/vault-stage', 'prod', 'users/u1/vault'],
    ['anonymous/vault', 'stage', 'vault-stage'],
    ['vault-dev', 'prod', 'vault'],
  ])('%s in the environment %s becomes %s', (root, environment, expected) => {
    vault.setRootDir(root)
    vault.setEnv(environment)
    expect(vault.getRootDir()).toBe(expected)
  })

  it.each([
    ['', 'users/u1/vault'],
    ['///', 'users/u1/vault'],
    ['/a/b.md', 'users/u1/vault/a/b.md'],
    ['a/../b.md', 'users/u1/vault/b.md'],
  ])('the path %j lies at %s', (path, expected) => {
    expect(vault.vaultPath(path)).toBe(expected)
  })

  it('is never left', async () => {
    await files.write('users/u1/sessions.json', '[]')
    await expect(async () => vault.readFileText('tmp/../../sessions.json')).rejects.toThrow()
    await expect(async () => vault.deleteFile('../sessions.json')).rejects.toThrow()
    expect(await paths('..')).toEqual([])
    expect(await files.readText('users/u1/sessions.json')).toBe('[]')
  })
})

it('asks for a lasting place once the user writes, not for what the server has too', async () => {
  files.keep = vi.fn()
  await vault.writeFile('a.md', new Uint8Array(1))
  expect(files.keep).not.toHaveBeenCalled()
  await vault.writeFileText('a.md', 'Text')
  expect(files.keep).toHaveBeenCalled()
})

describe('listing', () => {
  it('puts a folder before its content and leaves hidden and unfinished files out', async () => {
    for (const path of ['b/c/d.md', 'a.md', '.git/x', 'x.md.sync-tmp', 'y.sync-upload-tmp']) {
      await vault.writeFileText(path, 'four')
    }
    expect(await paths()).toEqual(['a.md', 'b', 'b/c', 'b/c/d.md'])
    expect(await paths('/b/')).toEqual(['b/c', 'b/c/d.md'])
    expect((await vault.listFiles('b', false)).map(({ path }) => path)).toEqual(['b/c'])
    expect(await vault.measureDiskUsage()).toEqual({ totalBytes: 8, fileCount: 2 })
  })

  it('tells an unreadable folder from an empty one only when asked to', async () => {
    await vault.writeFileText('a.md', 'a')
    await vault.writeFileText('locked/b.md', 'b')
    const { list } = files
    files.list = (folder) =>
      folder.endsWith('locked') ? Promise.reject(new Error('busy')) : list(folder)

    expect(await paths()).toEqual(['a.md', 'locked'])
    await expect(vault.listAllFiles()).rejects.toThrow('busy')
    expect(await paths('missing')).toEqual([])
  })
})

describe('files', () => {
  it('are appended to, and no bytes create none', async () => {
    await vault.appendFile('a.bin', new Uint8Array())
    expect(await vault.exists('a.bin')).toBe(false)
    await vault.appendFile('a.bin', new Uint8Array([1]))
    await vault.appendFile('a.bin', new Uint8Array([2]))
    expect(await vault.readFile('a.bin')).toEqual(new Uint8Array([1, 2]))
    expect(await vault.stat('/a.bin')).toMatchObject({ path: '/a.bin', size: 2 })
  })

  it.each([
    ['', 'e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855'],
    ['abc', 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad'],
  ])('have the SHA-256 of their content: %j', async (text, hash) => {
    await vault.writeFileText('a.md', text)
    expect(await vault.hashFile('a.md')).toBe(hash)
  })

  it('are hashed the same in pieces as whole', async () => {
    const content = new Uint8Array(1024 * 1024 + 1).fill(65)
    await vault.writeFile('large', content)
    const whole = await crypto.subtle.digest('SHA-256', content)
    expect(await vault.hashFile('large')).toBe(Buffer.from(whole).toString('hex'))
  })

  it('are deleted by one call, as are folders', async () => {
    await vault.writeFileText('a/b.md', 'b')
    await vault.writeFileText('a/c.md', 'c')
    await vault.deleteFile('a/b.md')
    expect(await paths()).toEqual(['a', 'a/c.md'])
    await vault.deleteFile('a')
    expect(await paths()).toEqual([])
    await expect(vault.deleteFile('a')).rejects.toMatchObject({ code: 'ENOENT' })
  })

  it('take the type of their extension when shown', async () => {
    const shown = vi.spyOn(files, 'displayUrl').mockResolvedValue('blob:x')
    for (const path of ['clip.MOV', 'song.ogg', 'page.html', 'notes.txt']) {
      await vault.getMediaUrl(path)
    }
    expect(shown.mock.calls.map(([, type]) => type)).toEqual([
      'video/quicktime',
      'video/ogg',
      'text/html',
      'application/octet-stream',
    ])
  })
})

describe('renaming', () => {
  it('copies and deletes a file that the system refuses to move, but no folder', async () => {
    await vault.writeFileText('a.md', 'a')
    await vault.writeFileText('folder/b.md', 'b')
    files.rename = () => Promise.reject(new Error('refused'))

    await vault.rename('a.md', 'new/a.md')
    expect(await vault.readFileText('new/a.md')).toBe('a')
    expect(await vault.exists('a.md')).toBe(false)
    await expect(vault.rename('folder', 'other')).rejects.toThrow('refused')
    expect(await vault.exists('folder/b.md')).toBe(true)
  })

  it('leaves empty folders to be removed, the deepest first, up to one that holds anything', async () => {
    await vault.writeFileText('a/b/c/d.md', 'd')
    await vault.rename('a/b/c/d.md', 'd.md')
    await vault.writeFileText('a/.keep', '')
    expect(await vault.removeEmptyParentDirs('a/b/c/d.md')).toEqual(['a/b/c', 'a/b'])
    expect(await vault.removeEmptyParentDirs('d.md')).toEqual([])
    expect(await paths()).toEqual(['a', 'd.md'])
  })
})

describe('transfers', () => {
  const fetched = (...answers: Response[]) => {
    const fetch = vi.fn<typeof globalThis.fetch>()
    for (const answer of answers) fetch.mockResolvedValueOnce(answer)
    return fetch
  }

  it('go through requests in a browser', async () => {
    const fetch = fetched(
      new Response('note'),
      new Response(null, { status: 200, headers: { ETag: '"abc"' } }),
      new Response('quota', { status: 507 }),
    )
    vault = new VaultFileSystem('prod', 'vault', { files, transfer: null, fetch })

    await vault.downloadUrlToFile('a.md', 'https://s/a', { 'X-Key': '1' })
    expect(await vault.readFileText('a.md')).toBe('note')
    const answer = await vault.uploadFileToUrl('a.md', 'https://s/b', { 'X-Key': '1' })
    expect(answer).toEqual({ status: 200, headers: { ETag: '"abc"' } })
    expect(fetch.mock.calls[1]).toEqual([
      'https://s/b',
      {
        method: 'PUT',
        headers: { 'Content-Type': 'application/octet-stream', 'X-Key': '1' },
        body: new TextEncoder().encode('note'),
      },
    ])
    await expect(vault.downloadUrlToFile('a.md', 'https://s/c')).rejects.toThrow(
      'HTTP download failed: 507 quota',
    )
    expect(await vault.readFileText('a.md')).toBe('note')
  })

  it('go through the phone, and through requests only when its build lacks the plugin', async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
    const download = vi
      .fn()
      .mockResolvedValueOnce(undefined)
      .mockRejectedValueOnce(new Error('"FileTransfer" plugin is not implemented on android'))
      .mockRejectedValueOnce(new Error('no connection'))
    const transfer = { download, upload: vi.fn() }
    const fetch = fetched(new Response('by request'))
    vault = new VaultFileSystem('prod', 'vault', { files, transfer, fetch })

    await vault.downloadUrlToFile('a.md', 'https://s/a')
    expect(download.mock.calls[0]?.slice(0, 3)).toEqual(['https://s/a', 'vault/a.md', {}])
    expect(fetch).not.toHaveBeenCalled()
    await vault.downloadUrlToFile('a.md', 'https://s/a')
    expect(await vault.readFileText('a.md')).toBe('by request')
    expect(warn).toHaveBeenCalledOnce()
    await expect(vault.downloadUrlToFile('a.md', 'https://s/a')).rejects.toThrow('no connection')
  })
})
