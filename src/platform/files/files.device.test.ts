import { expect, it } from 'vitest'
import { prepareFileReplacement } from './file-replacement.device'
import type { DataFiles } from './files'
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

it('gives the web view a URL of the file itself', async () => {
  const files = await startApp(createDisk())
  expect(await files.displayUrl('vault/my clip.mp4', 'video/mp4')).toBe(
    '/_file_/data/user/0/app.orbel/files/vault/my%20clip.mp4',
  )
})
