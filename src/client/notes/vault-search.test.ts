import { expect, it } from 'vitest'
import { openTestVault } from './test-vault'

it('finds lines in texts, file by file up to the limit', async () => {
  const client = await openTestVault({
    'a.md': 'Milk\nbread, MILK',
    'b/c.txt': 'milk',
    'd.png': 'milk',
    'e.md': 'tea',
  })
  expect(await client.vaultSearch('milk')).toEqual([
    {
      path: 'a.md',
      name: 'a.md',
      matches: [
        { line: 1, content: 'Milk' },
        { line: 2, content: 'bread, MILK' },
      ],
    },
    { path: 'b/c.txt', name: 'c.txt', matches: [{ line: 1, content: 'milk' }] },
  ])
  expect((await client.vaultSearch('', '', 1)).map((hit) => hit.path)).toEqual(['a.md'])
  expect((await client.vaultSearch('milk', 'b')).map((hit) => hit.path)).toEqual(['b/c.txt'])
})

it('finds the notes that link to a note or show a picture', async () => {
  const client = await openTestVault({
    'a.md': 'none\nsee [[Work/Plan|it]]',
    'b.md': '![](pics/Cat.png)\nthe file is cat.png',
    'c.md': 'cat.png is only named',
  })
  expect(await client.vaultBacklinks('work/plan.md')).toEqual([
    { path: 'a.md', line: 2, content: 'see [[Work/Plan|it]]' },
  ])
  expect(await client.vaultImageBacklinks('img/cat.png')).toMatchObject([
    { path: 'b.md', line: 1 },
    { path: 'b.md', line: 2 },
  ])
})

it('passes over notes that cannot be read, and keeps the order of thousands', async () => {
  const names = Array.from({ length: 60 }, (_, n) => `${String(n).padStart(2, '0')}.md`)
  const client = await openTestVault(Object.fromEntries(names.map((name) => [name, 'x'])))
  const { vaultFS } = client.syncManager
  const read = vaultFS.readFileText.bind(vaultFS)
  vaultFS.readFileText = async (path) => {
    if (path === '30.md') throw new Error('unreadable')
    if (path.endsWith('0.md')) await new Promise((resolve) => setTimeout(resolve, 2))
    return read(path)
  }
  const found = (await client.vaultSearch('x', '', 100)).map((hit) => hit.path)
  expect(found).toEqual(names.filter((name) => name !== '30.md'))
})
