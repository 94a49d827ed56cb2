import { expect, it } from 'vitest'
import { createMemoryFiles } from '@/platform/files/files.memory'
import {
  deleteDataFile,
  readDataTextFile,
  writeDataTextFile,
  writeDataTextParts,
} from './data-text-files'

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

it('a large text replaces the old one only when its last part is written', async () => {
  const files = createMemoryFiles()
  await files.write('a.json', 'old')
  const parts = ['你', 'b', 'c'].map((letter) => letter.repeat(700_000))
  function* interrupted() {
    yield* parts
    throw new Error('no memory')
  }
  await expect(writeDataTextParts('a.json', interrupted(), files)).rejects.toThrow('no memory')
  expect(await files.readText('a.json')).toBe('old')

  expect(await writeDataTextParts('a.json', parts, files)).toBe(3_500_000)
  expect((await files.readText('a.json')) === parts.join('')).toBe(true)
  expect(await files.list('')).toHaveLength(1)
})
