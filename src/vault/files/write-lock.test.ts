import { expect, it } from 'vitest'
import { createMemoryFiles } from '@/platform/files/files.memory'
import { WriteLock } from './write-lock'

it('lets the sync look at a file and replace it while no save gets in between', async () => {
  const disk = createMemoryFiles()
  const events: string[] = []
  const lock = new WriteLock({
    ...disk,
    async write(path, content) {
      events.push(`begin ${content}`)
      await disk.write(path, content)
      await new Promise((resolve) => setTimeout(resolve))
      events.push(`end ${content}`)
    },
  })

  const first = lock.files.write('a.md', 'first save')
  const replacement = lock.exclusively(async (files) => {
    events.push(`see ${await files.readText('a.md')}`)
    await files.write('a.md', 'from the server')
  })
  const second = lock.files.write('a.md', 'second save')
  await Promise.all([first, replacement, second])
  expect(events).toEqual([
    'begin first save',
    'end first save',
    'see first save',
    'begin from the server',
    'end from the server',
    'begin second save',
    'end second save',
  ])
})

it('lets what a change builds on be written down first, unless the sync makes it', async () => {
  const prepared: string[] = []
  const prepare = async (path: string) => void prepared.push(path)
  const lock = new WriteLock(createMemoryFiles(), undefined, prepare)
  await lock.files.write('a.md', 'A')
  await lock.files.rename('a.md', 'b.md')
  await lock.exclusively((files) => files.write('c.md', 'C'))
  expect(prepared).toEqual(['a.md', 'a.md', 'b.md'])
})

it('goes on after a replacement that failed', async () => {
  const lock = new WriteLock(createMemoryFiles())
  await expect(lock.exclusively((files) => files.removeFile('gone.md'))).rejects.toThrow('ENOENT')
  await lock.files.write('a.md', 'A')
  expect(await lock.exclusively((files) => files.readText('a.md'))).toBe('A')
})
