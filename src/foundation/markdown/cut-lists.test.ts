import { expect, test } from 'vitest'
import { cutLists } from './cut-lists'

test.each([
  ['every item numbered "1."', ['1. a\n1. b\n', '1. c\n1. d\n', '1. e'], [undefined, 3, 5]],
  ['counted items', ['Steps:\n\n3. a\n4. b\n\n', '5. c'], [undefined, 5]],
  ['text within items', ['1. a\n   more\nlazy\n\n   1. in\n', '2. b'], [undefined, 2]],
  ['dashes', ['- a\n- b\n', '- c'], [undefined, 0]],
  ['a list that ended', ['1. a\n\nText\n\n', '1. b'], [undefined, undefined]],
  ['another sign', ['1. a\n', '1) b'], [undefined, undefined]],
])('a list goes on over a cut: %s', (_, pieces, starts) => {
  expect(cutLists(pieces)).toEqual(starts)
})
