import { expect, it } from 'vitest'
import {
  joinVaultPath,
  movedVaultPath,
  nextCopyName,
  normalizeVaultPath,
  relativeVaultPath,
  renamedEntryName,
  vaultBasename,
  vaultDirname,
  vaultDisplayName,
} from './vault-paths'

it.each([
  ['\\a\\b.md', 'a/b.md', 'a', 'b.md'],
  ['./a//b/', 'a/b', 'a', 'b'],
  ['a/../../b', '../b', '..', 'b'],
  ['a.md', 'a.md', '', 'a.md'],
])('the path %s is %s, in folder %j, called %s', (path, normalized, folder, name) => {
  expect(normalizeVaultPath(path)).toBe(normalized)
  expect(vaultDirname(path)).toBe(folder)
  expect(vaultBasename(normalized)).toBe(name)
})

it.each([
  ['a/b.md', 'new/b.md'],
  ['a', 'new'],
  ['ab/c.md', undefined],
])('when the folder a becomes new, %s becomes %s', (path, moved) => {
  expect(movedVaultPath(path, 'a', 'new')).toBe(moved)
})

it.each([
  ['a/b', 'a/c.md', '../c.md'],
  ['a/b', 'a/b/c.md', 'c.md'],
  ['', 'x/y.md', 'x/y.md'],
  ['a', 'a', 'a'],
  ['/a/b/', 'c.md', '../../c.md'],
])('from %j the way to %s is %s', (folder, target, relative) => {
  expect(relativeVaultPath(folder, target)).toBe(relative)
  if (folder !== target) expect(joinVaultPath(folder, relative)).toBe(target)
})

it.each([
  ['Note.md', ['Note.md'], 'Note copy.md'],
  ['Note.md', ['Note copy.md', 'Note copy 2.md'], 'Note copy 3.md'],
  ['photo.png', [], 'photo.png copy'],
  ['Cafe\u0301.md', ['Caf\u00e9 Copy.md'], 'Cafe\u0301 copy 2.md'],
])('a copy of %s beside %j is %s', (path, existing, copy) => {
  expect(nextCopyName(existing, path)).toBe(copy)
})

it.each([
  ['holiday', 'photo.png', false, 'holiday.png'],
  ['holiday.jpeg', 'photo.png', false, 'holiday.jpeg'],
  ['Invoice 29.12.2026', 'scan.pdf', false, 'Invoice 29.12.2026.pdf'],
  ['Invoice 30.12.2026', 'Invoice 29.12.2026', false, 'Invoice 30.12.2026'],
  ['My book.epub', 'book.epub', false, 'My book.epub'],
  ['all.7z', 'all.zip', false, 'all.7z'],
  ['new', 'docs.old/readme', false, 'new'],
  [' v1.2 ', 'Note.md', false, 'v1.2.md'],
  ['Note.MD', 'Old.md', false, 'Note.md'],
  ['v1.2 final', 'plans.old', true, 'v1.2 final'],
  [' ..hidden.png', 'photo.png', false, 'hidden.png'],
  ['old/.hidden', 'plans', true, 'old/hidden'],
  ['...', 'photo.png', false, ''],
])('typing %j for %s gives %s', (typed, oldPath, isFolder, name) => {
  expect(renamedEntryName(typed, oldPath, isFolder)).toBe(name)
})

it.each([
  ['Note.md', false, 'Note'],
  ['photo.final.png', false, 'photo.final'],
  ['.gitignore', false, '.gitignore'],
  ['v1.2', true, 'v1.2'],
])('%s is shown (folder: %s) as %s', (name, isFolder, shown) => {
  expect(vaultDisplayName(name, isFolder)).toBe(shown)
})
