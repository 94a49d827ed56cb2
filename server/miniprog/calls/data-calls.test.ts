import { expect, test, vi } from 'vitest'
import { dataCalls } from './data-calls'
import { DATA_LIMITS, type DataFolder } from './data-folder'

const full = [{ name: 'a.txt', size: DATA_LIMITS.bytes }]
const tooFull = [...full, { name: 'b.txt', size: 10 }]
const many = Array.from({ length: DATA_LIMITS.files }, (_, n) => ({ name: `${n}.txt`, size: 1 }))

test.each([
  ['one more file than there may be', many, 'new.txt', false],
  ['a file in the place of one of them', many, '1.txt', true],
  ['more than all files together may hold', full, 'new.txt', false],
  ['less than before, where there is too much', tooFull, 'b.txt', true],
])('a program writes %s', async (_, files, name, isTaken) => {
  const written: string[] = []
  const data: DataFolder = {
    list: () => files,
    read: () => undefined,
    write: (name) => void written.push(name),
    remove: () => false,
  }
  const write = async () =>
    dataCalls['data.write']?.({ data, params: { name, value: 'abc' } } as never)
  if (isTaken) await write()
  else await expect(write()).rejects.toMatchObject({ code: 'INVALID_ARGUMENT' })
  expect(written).toEqual(isTaken ? [name] : [])
})

test.each([
  ['what the program has read', '["run"]', ['run'], true],
  ['nothing yet', undefined, [], true],
  ['the same already, as the answer got lost', JSON.stringify(['run', 'read'], null, 1), [], true],
  ['what another device has written meanwhile', '["swim"]', ['run'], false],
])('a value replaces another where there is %s', async (_, stored, before, isTaken) => {
  const data = { list: () => [], read: () => stored, write: vi.fn(), remove: () => false }
  const params = { name: 'habits.json', value: ['run', 'read'], before }
  const write = async () => dataCalls['data.write']?.({ data, params } as never)
  if (isTaken) return void (await write())
  await expect(write()).rejects.toMatchObject({ code: 'CHANGED' })
  expect(data.write).not.toHaveBeenCalled()
})
