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

test('long texts are replaced as a whole', () => {
  const lines = (count: number) => Array(count).fill('x').join('\n')
  const types = diffLines(lines(700), lines(600)).map(({ type }) => type)
  expect(types).toEqual([...Array(700).fill('del'), ...Array(600).fill('add')])
})
