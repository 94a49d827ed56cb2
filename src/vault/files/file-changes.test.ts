import { expect, it } from 'vitest'
import { createMemoryFiles } from '@/platform/files/files.memory'
import { changeInVault, type FileChange, tellingFiles } from './file-changes'

it('tells of what is done, and not of what failed', async () => {
  const told: FileChange[] = []
  const files = tellingFiles(createMemoryFiles(), (change) => told.push(change))
  await files.write('v/a.md', 'A')
  await files.rename('v/a.md', 'v/b.md')
  await files.copy('v/b.md', 'v/c.md')
  await expect(files.removeFile('v/a.md')).rejects.toThrow('ENOENT')
  await files.removeFolder('v', true)
  expect(told).toEqual([
    { type: 'written', path: 'v/a.md' },
    { type: 'moved', path: 'v/a.md', newPath: 'v/b.md' },
    { type: 'written', path: 'v/c.md' },
    { type: 'removed', path: 'v' },
  ])
})

const moved = (path: string, newPath: string): FileChange => ({ type: 'moved', path, newPath })

it.each<[FileChange, FileChange | null]>([
  [
    { type: 'written', path: 'u/vault/a/b.md' },
    { type: 'written', path: 'a/b.md' },
  ],
  [{ type: 'written', path: 'u/vault' }, null],
  [{ type: 'written', path: 'u/vault-dev/a.md' }, null],
  [{ type: 'removed', path: 'u/vault/a/.order' }, null],
  [moved('u/vault/a', 'u/vault/b'), moved('a', 'b')],
  [moved('u/vault/a.md.sync-tmp', 'u/vault/a.md'), { type: 'written', path: 'a.md' }],
  [moved('u/vault/a.md', 'u/vault/.trash/a.md'), { type: 'removed', path: 'a.md' }],
])('sees %j from the vault as %j', (change, seen) => {
  expect(changeInVault(change, 'u/vault')).toEqual(seen)
})
