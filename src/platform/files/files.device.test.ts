import { expect, it } from 'vitest'
import { keepingNames } from './exact-names.device'
import { prepareFileReplacement } from './file-replacement.device'
import { type DataFiles, MissingPathError } from './files'
import { describeDataFiles } from './files.cases'
import { createDeviceFiles } from './files.device'
import { createMemoryFiles } from './files.memory'
import { stubPhoneFilesystem } from './phone-filesystem.stub'

let clock = 0
const createDisk = () => createMemoryFiles(() => ++clock)

async function startApp(disk: DataFiles, step?: () => void): Promise<DataFiles> {
  const filesystem = stubPhoneFilesystem(disk, step)
  const replacement = await prepareFileReplacement(filesystem)
  return createDeviceFiles(filesystem, replacement, (uri) => uri.replace('file://', '/_file_'))
}

describeDataFiles('a phone', () => startApp(createDisk()))

it.each<[string, (files: DataFiles) => Promise<void>]>([
  ['written', (files) => files.write('notes/a.md', 'the new text')],
  ['moved', (files) => files.rename('staged.md', 'notes/a.md')],
  ['copied', (files) => files.copy('staged.md', 'notes/a.md')],
])('a file being %s is the old or the new one, wherever the app is killed', async (_, work) => {
  const found = new Set<string>()
  for (let steps = 0, killed = true; killed; steps++) {
    const disk = createDisk()
    await disk.write('notes/a.md', 'the old text')
    await disk.write('staged.md', 'the new text')
    let stepsLeft = Number.POSITIVE_INFINITY
    const files = await startApp(disk, () => {
      if (stepsLeft-- <= 0) throw new Error('killed')
    })
    stepsLeft = steps
    killed = await work(files).then(
      () => false,
      () => true,
    )

    const afterRestart = await startApp(disk)
    const text = await afterRestart.readText('notes/a.md')
    expect(['the old text', 'the new text']).toContain(text)
    if (text === 'the old text') {
      expect(killed).toBe(true)
      expect(await afterRestart.readText('staged.md')).toBe('the new text')
    }
    found.add(text)
  }
  expect(found.size).toBe(2)
})

it('writes the same file twice at once, and the later text stays', async () => {
  const files = await startApp(createDisk())
  await Promise.all([files.write('a', 'first'), files.write('a', 'second')])
  expect(await files.readText('a')).toBe('second')
})

it('lists a folder, and misses a file in it, while others leave it: Android fails for each that goes', async () => {
  const disk = createDisk()
  await disk.write('notes/a.md', 'A')
  const filesystem = stubPhoneFilesystem(disk)
  let leaving = 0
  const readdir: typeof filesystem.readdir = async (options) => {
    if (leaving-- > 0) throw new Error("'readdir' failed with: /data/notes/1.sync-tmp")
    return filesystem.readdir(options)
  }
  const phone = { ...filesystem, readdir }
  const files = createDeviceFiles(phone, await prepareFileReplacement(phone), (uri) => uri)
  leaving = 3
  expect(await files.list('notes')).toMatchObject([{ name: 'a.md' }])
  leaving = 3
  await expect(files.stat('notes/b.md')).rejects.toThrow(MissingPathError)
})

/** It takes letters apart: an "é" is two there, however it was written. A name has 255 bytes at most. */
function createIPhoneDisk(): DataFiles {
  const apart = (value: unknown) => {
    if (typeof value !== 'string') return value
    const path = value.normalize('NFD')
    if (path.split('/').some((name) => Buffer.byteLength(name) > 255)) throw new Error('Too long')
    return path
  }
  return new Proxy(createDisk(), {
    get:
      (disk, call) =>
      (...options: unknown[]) =>
        Reflect.get(disk, call)(...options.map(apart)),
  })
}

it('keeps the names on an iPhone letter by letter, and finds the files of the versions that did not', async () => {
  const disk = createIPhoneDisk()
  const earlier = await startApp(disk)
  const old = ['Café.md', 'plan~b.md', '1~3월.md']
  for (const name of old) await earlier.write(`Zoë/${name}`, name)

  const phone = keepingNames(stubPhoneFilesystem(disk))
  const files = createDeviceFiles(phone, await prepareFileReplacement(phone), (uri) => uri)
  const written = [
    'Cafe\u0301.md',
    // Its accents are in the order in which they are typed.
    'محم\u0651\u064eد.md',
    '한글 회의록.md'.normalize('NFD'),
    `${'글'.repeat(27)}.md`.normalize('NFD'),
    '\ufa19 🦄.md',
    '=~e9~=.md',
    '=~~=a.md',
    '图 100%.md',
  ]
  for (const name of written) await files.write(`Zoë/${name}`, name)
  const names = [...old, ...written]
  expect((await files.list('Zoë')).map(({ name }) => name)).toEqual(names.toSorted())
  for (const name of names) expect(await files.readText(`Zoë/${name}`)).toBe(name)
  expect(await files.stat('Zoë')).toMatchObject({ name: 'Zoë', isDirectory: true })
})

it('gives the web view a URL of the file itself, and another one once it has changed', async () => {
  const files = await startApp(createDisk())
  const urls: string[] = []
  for (const content of ['red', 'blue']) {
    await files.write('vault/my chart.svg', content)
    urls.push(await files.displayUrl('vault/my chart.svg', 'image/svg+xml'))
  }
  const path = '/_file_/data/user/0/app.orbel/files/vault/my%20chart.svg'
  expect(urls.map((url) => url.split('?')[0])).toEqual([path, path])
  expect(urls[0]).not.toBe(urls[1])
})
