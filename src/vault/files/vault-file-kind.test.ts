import { expect, it } from 'vitest'
import { vaultFileKind } from './vault-file-kind'

it.each([
  ['song.ogg', 'video'],
  ['.gitignore', 'text'],
  ['Notes.MD', 'note'],
  ['a/b.jpeg', 'image'],
  ['README', 'other'],
])('%s is of the kind %s', (path, kind) => {
  expect(vaultFileKind(path)).toBe(kind)
})
