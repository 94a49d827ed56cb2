import { expect, test } from 'vitest'
import { textWithout } from './text-without'

const numbers = Array.from({ length: 1500 }, (_, line) => `${line}`).join('\n')

test.each([
  ['Long\nold', 'Short', 'Short\nMine', 'Long\nold\nMine'],
  ['Long\nold', 'Short', 'Short, mine', 'Long\nold\nShort, mine'],
  ['Long\nold', 'Short', 'Long\nold\nMine', 'Long\nold\nMine'],
  ['Long\nold', undefined, 'Long\nMine', 'Long\nold\nMine'],
  [undefined, 'New', 'New\nMine', 'Mine'],
  ['a\n\nb\n\nc\n', 'a\n\nB\n\nc\n', 'A\n\nB!\n\nC\n', 'A\n\nb\nB!\n\nC\n'],
  ['eggs\nflour', 'eggs\nflour\nmilk', 'rice\nbeans', 'rice\nbeans'],
  ['a\nb', 'a\nb\nc', 'b\na\nc', 'b\na'],
  [numbers, `${numbers}\nNew`, `Mine\n${numbers}\nNew\nMine`, `Mine\n${numbers}\nMine`],
])('an agent made %j into %j, and the user %j: undone, it is %j', (before, after, now, left) => {
  const change = { isVault: true, storePath: 'a.md', sessionId: '', replyId: '' }
  expect(textWithout({ ...change, before, after }, now)).toBe(left)
})
