import { expect, test } from 'vitest'
import { diffLines } from './line-diff'

const SIGNS = { same: ' ', del: '-', add: '+' }
const signed = (before: string, after: string) =>
  diffLines(before, after).map(({ type, text }) => SIGNS[type] + text)

test.each([
  ['', 'a\nb', ['+a', '+b']],
  ['a\nb', '', ['-a', '-b']],
  ['a\nb\nc', 'a\nc', [' a', '-b', ' c']],
  ['x', 'y', ['-x', '+y']],
  ['a\nb\nc\nd', 'a\nB\nc\ne\nd', [' a', '-b', '+B', ' c', '+e', ' d']],
  ['a\n', 'a', [' a', '-']],
])('from %j to %j', (before, after, rows) => {
  expect(signed(before, after)).toEqual(rows)
})

test('of a long text that changes at both ends, only these lines do', () => {
  const days = Array.from({ length: 9000 }, (_, day) => `${day}`)
  const changed = signed(
    ['tea', ...days, 'tea'].join('\n'),
    ['rice', 'milk', ...days, 'rice'].join('\n'),
  ).filter((row) => row[0] !== ' ')
  expect(changed).toEqual(['-tea', '+rice', '+milk', '-tea', '+rice'])
})

test('a line more in a long text is all that is new', () => {
  const text = Array.from({ length: 9000 }, (_, day) => `${day}`).join('\n')
  const added = signed(text, text.replace('\n8999', '\nnew\n8999')).filter((row) => row[0] !== ' ')
  expect(added).toEqual(['+new'])
})
