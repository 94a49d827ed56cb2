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
    'd.md': 'two\n![](pics/my%20dog.png)',
    'e.md': '![](my%20trip%20[2].png) 5%\n![](my%20trip%20%5B2%5D.png)',
    'f.md': '[[C%23]]',
    'g.md': '| ![[my trip %5B2%5D.png\\|300]] |\n![](%C3%84pfel.png)',
    // As an iPhone once wrote it.
    'h.md': '![[A\u0308pfel.png]]\n![](A%CC%88pfel.png)',
  })
  expect(await client.vaultBacklinks('work/plan.md')).toEqual([
    { path: 'a.md', line: 2, content: 'see [[Work/Plan|it]]' },
  ])
  expect(await client.vaultBacklinks('C#.md')).toMatchObject([{ path: 'f.md' }])
  expect(await client.vaultImageBacklinks('img/cat.png')).toMatchObject([
    { path: 'b.md', line: 1 },
    { path: 'b.md', line: 2 },
  ])
  expect(await client.vaultImageBacklinks('my dog.png')).toMatchObject([{ path: 'd.md', line: 2 }])
  // Also as links wrote the name at times: it stands in notes.
  const trip = await client.vaultImageBacklinks('my trip [2].png')
  expect(trip.map(({ path, line }) => path + line)).toEqual(['e.md1', 'e.md2', 'g.md1'])
  const apples = await client.vaultImageBacklinks('Äpfel.png')
  expect(apples.map(({ path, line }) => path + line)).toEqual(['g.md2', 'h.md1', 'h.md2'])
})

it('passes over notes that cannot be read, and keeps the order of hundreds', async () => {
  const names = Array.from({ length: 450 }, (_, n) => `${String(n).padStart(3, '0')}.md`)
  const client = await openTestVault(Object.fromEntries(names.map((name) => [name, 'x'])))
  const { vaultFS } = client.vault.sync
  const read = vaultFS.readFileTexts.bind(vaultFS)
  vaultFS.readFileTexts = async (paths) =>
    (await read(paths)).map((text, index) => (paths[index] === '230.md' ? null : text))
  const readable = names.filter((name) => name !== '230.md')
  const search = async (limit: number) =>
    (await client.vaultSearch('x', '', limit)).map((hit) => hit.path)
  expect(await search(1000)).toEqual(readable)
  expect(await search(240)).toEqual(readable.slice(0, 240))
})
