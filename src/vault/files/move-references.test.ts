import { expect, it } from 'vitest'
import { isDefaultCheckedMoveRef, isEligibleMoveRef } from './move-references'

it.each([
  ['', 'a.md', true, false],
  ['', 'img/a.md', true, true],
  ['notes', 'notes/a.png', true, true],
  ['notes', 'notes/a.md', true, false],
  ['notes', 'notes-old/a.png', false, false],
])('from %j the file %s may move along: %s, and does: %s', (folder, path, may, does) => {
  expect(isEligibleMoveRef(folder, path)).toBe(may)
  expect(isDefaultCheckedMoveRef(folder, path)).toBe(does)
})
