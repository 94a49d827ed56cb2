import { expect, test } from 'vitest'
import { cutText } from './cut-text'

test.each([
  [2, 0, 'a'],
  [3, 0, 'a🎉'],
  [9, 2, 'b'],
  [9, 0, 'a🎉b'],
])('%d letters from place %d on never end or begin in the middle of an emoji', (...scene) => {
  const [maxLength, start, part] = scene
  expect(cutText('a🎉b', maxLength, start)).toBe(part)
})
