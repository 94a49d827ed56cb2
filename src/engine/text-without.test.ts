import { expect, test } from 'vitest'
import { textWithout } from './text-without'

const numbers = Array.from({ length: 1500 }, (_, line) => `${line}`).join('\n')

test.each([
  ['Long\nold', 'Short', 'Short\nMine', 'Long\nold\nMine'],
  ['Long\nold', 'Short', 'Short, mine', 'Long\nold\nShort, mine'],
  ['Run\nRest\n', 'Jog\nSit', 'Run\nRest', 'Run\nRest\n'],
  ['Long\nold', undefined, 'Long\nMine', 'Long\nold\n\nLong\nMine'],
  [undefined, 'New', 'New\nMine', 'Mine'],
  ['a\n\nb\n\nc\n', 'a\n\nB\n\nc\n', 'A\n\nB!\n\nC\n', 'A\n\nb\nB!\n\nC\n'],
  ['eggs\nflour', 'eggs\nflour\nmilk', 'rice\nbeans', 'rice\nbeans'],
  ['a\nb', 'a\nb\nc', 'b\na\nc', 'b\na'],
  ['a\n\nb\n\nc', 'a\n\nB', 'a\n\nB!\n\nMine\n\nMore', 'a\n\nb\n\nc\nB!\n\nMine\n\nMore'],
  ['a', 'a\n\nB', 'a\n\nB\n\nMine\n\nMore', 'a\n\nMine\n\nMore'],
  ['- a\n', '- a\n- B', '- a\n- B\n- mine', '- a\n- mine'],
  ['Tuesday 14:00', 'Wednesday 15:00', 'Wednesday 15:30', 'Tuesday 14:00\nWednesday 15:30'],
  ['One. Two.', 'One. II.', 'One. II. Mine.', 'One. Two.\nOne. II. Mine.'],
  ['Run\nRest', 'Run', 'Run\n\nSwim\nRest\nBike\nRest', 'Run\nRest\n\nSwim\nRest\nBike\nRest'],
  ['1. Mix\n2. Rest\n3. Bake', '1. Mix\n2. Rest', '1. Mix\n2. Wait', '1. Mix\n2. Wait\n3. Bake'],
  ['a\n\nb', 'B\n', 'B\n\nMine\n', 'a\n\nb\n\nMine\n'],
  ['a\n\nb', 'a\n\nNew\n\nb', 'a\n\nNew!\n\nb', 'a\n\nNew!\n\nb'],
  ['a\n', 'a\n\nNew', 'a\n\nNew!', 'a\n\nNew!'],
  ['Tue 2\nWed 9\nFri 8', 'Tue 3\nWed 10\nFri 8', 'Tue 2\nWed 10\nFri 8', 'Tue 2\nWed 9\nFri 8'],
  [
    'tea 2\nmilk 1\nrice 3',
    'tea 4\nmilk 2\nrice 6',
    'tea 5\nmilk 2\nrice 6',
    'tea 2\ntea 5\nmilk 1\nrice 3',
  ],
  ['Run\nRest', 'Swim\nRow', 'Bike\nSki', 'Run\nRest\nBike\nSki'],
  ['tea\n', 'tea\nmilk\nrice', 'tea\nmilk', 'tea\n'],
  ['tea\nmilk\nrice', 'tea\nrice', 'tea\nmilk\nrice\nMine', 'tea\nmilk\nrice\nMine'],
  ['Rest 2', 'Rest 3', 'Rest 3\nRest 2', 'Rest 2\nRest 2'],
  ['a\n', 'a\n\nNew\n', 'a\n\nNew\n\nMine\n', 'a\n\nMine\n'],
  ['a\r\nb\r\n', 'a\r\nb\r\nNew\r\n', 'a\r\nb\r\nNew\r\nMine\r\n', 'a\r\nb\r\nMine\r\n'],
  [undefined, 'New\nB', 'New', undefined],
  [numbers, `${numbers}\nNew`, `Mine\n${numbers}\nNew\nMine`, `Mine\n${numbers}\nMine`],
])('an agent made %j into %j, and the user %j: undone, it is %j', (before, after, now, left) => {
  expect(textWithout({ before, after }, now)).toBe(left)
})
