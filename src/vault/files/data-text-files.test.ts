import { expect, it } from 'vitest'
import { createMemoryFiles } from '@/platform/files.memory'
import { deleteDataFile, readDataTextFile, writeDataTextFile } from './data-text-files'

it.each([
  ['[1,2]', '[1,2]'],
  [JSON.stringify('[1,2]'), '[1,2]'],
  ['"', '"'],
  ['""', '""'],
  ['"a" and "b"', '"a" and "b"'],
  ['', null],
])('reads %j as %j', async (stored, read) => {
  const files = createMemoryFiles()
  await writeDataTextFile('users/u1/a.json', stored, files)
  expect(await readDataTextFile('users/u1/a.json', files)).toBe(read)
})

it('reads a missing file as nothing and deletes it without complaint', async () => {
  const files = createMemoryFiles()
  await deleteDataFile('gone.json', files)
  expect(await readDataTextFile('gone.json', files)).toBeNull()
})
