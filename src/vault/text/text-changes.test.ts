import { expect, test } from 'vitest'
import { textChanges } from './text-changes'

test.each([
  ['a\nb\nc\nd', 'a\nB\nc\nd!', ['B', '!']],
  ['a\nb\nc\nd\n', 'new\na\nb\nd\n', ['new\n', '']],
  ['move\na\nb\nc\n', 'a\nb\nc\nmove\n', ['', 'move\n']],
  ['x\nx\nx\n', 'x\nx\nx\nx\n', ['x\n']],
  ['', 'a', ['a']],
  ['same\n', 'same\n', []],
])('from %j to %j only what differs changes', (before, after, inserted) => {
  const changes = textChanges(before, after)
  const changed = changes.reduceRight(
    (text, { from, to, insert }) => text.slice(0, from) + insert + text.slice(to),
    before,
  )
  expect(changed).toBe(after)
  expect(changes.map(({ insert }) => insert)).toEqual(inserted)
})
