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

test('long texts are replaced as a whole from the first change to the last', () => {
  const lines = (count: number, end: string) => `a\n${'x\n'.repeat(count - 1)}${end}\nb`
  const types = diffLines(lines(700, 'y'), `a\nz\n${lines(600, 'z').slice(2)}`)
  expect(types.map(({ type }) => type)).toEqual([
    'same',
    ...Array(700).fill('del'),
    ...Array(601).fill('add'),
    'same',
  ])
})

test('a line more in a long text is all that is new', () => {
  const text = Array.from({ length: 9000 }, (_, day) => `${day}`).join('\n')
  const added = signed(text, text.replace('\n8999', '\nnew\n8999')).filter((row) => row[0] !== ' ')
  expect(added).toEqual(['+new'])
})
