import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { StateFolder } from '../core/state/state-folder'
import { type VaultFiles, vaultFiles } from './vault-files'

let folder: string
let state: StateFolder
let files: VaultFiles

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orbel-files-'))
  state = new StateFolder(folder)
  files = vaultFiles(state, 'me')
})

afterEach(() => {
  state.close()
  rmSync(folder, { recursive: true })
})

const deep = ['x', ...Array.from({ length: 3 }, () => 'y'.repeat(100)), 'a.json'].join('/')

it.each([
  ['a file below a file', ['dir'], 'dir/sub/a.json'],
  ['a file where there is a folder', ['dir/sub/a.json'], 'dir'],
  ['the same, with a path that is very long', [deep], 'x'],
  ['more folders than a path can name', [], 'a/'.repeat(1500)],
  ['a name that no disk takes', [], `dir/${'笔'.repeat(85)}.md`],
])('takes no name that devices could not store: %s', (_, known, path) => {
  for (const other of known) files.write(other, 'text')
  const refusal = expect.objectContaining({ status: 400, code: 'INVALID_ARGUMENT' })
  expect(() => files.write(path, 'text')).toThrow(refusal)
  expect(files.list().map((file) => file.path)).toEqual(known)
  for (const other of known) files.remove(other)
  if (known.length) files.write(path, 'text')
})

it('takes whatever path a device can bring', () => {
  const path = `${'笔记/'.repeat(333)}a`
  files.write(path, 'text')
  expect(files.readText(path)).toBe('text')
})

it('keeps all as it was when one of several changes is refused', () => {
  files.write('a.md', 'old')
  const change = () => {
    files.remove('a.md')
    files.write('a', 'new')
    files.write('a/b', 'new')
  }
  expect(() => files.atomically(change)).toThrow()
  expect(files.list().map((file) => file.path)).toEqual(['a.md'])
})
