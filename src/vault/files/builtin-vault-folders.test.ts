import { expect, it } from 'vitest'
import {
  builtinVaultFolderClass,
  builtinVaultFolderFileError,
  builtinVaultFolderOf,
  isBuiltinVaultRootPath,
} from './builtin-vault-folders'

it.each([
  ['Inbox', 'inbox', true, ' is-builtin-inbox'],
  ['/miniprog_data//clock/a.json', 'miniprog_data', false, ''],
  ['inbox/a.md', undefined, false, ''],
  ['a/../miniprog', undefined, true, ' is-builtin-miniprog'],
])('%s is in the built-in folder %s (is it: %s)', (path, tone, isRoot, marker) => {
  expect(builtinVaultFolderOf(path)?.tone).toBe(tone)
  expect(isBuiltinVaultRootPath(path)).toBe(isRoot)
  expect(builtinVaultFolderClass(path)).toBe(marker)
})

it('says why a built-in folder can be no file', () => {
  expect(builtinVaultFolderFileError('Inbox/')).toBe(
    '"Inbox" is a built-in vault folder name; create files under it (e.g. Inbox/note.md), not a file with that exact path.',
  )
})
