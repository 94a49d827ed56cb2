import { expect, test } from 'vitest'
import { replacePassage } from './replace-passage'

test.each([
  ['a\nb\nc', 'a\nb', 'd\ne', 'd\ne\nc'],
  ['a\r\nb\r\nc', 'a\nb', 'd\ne', 'd\r\ne\r\nc'],
  ['a\r\nb', 'a\r\nb', '$&', '$&'],
  ['a\r\nb', 'a', 'a\nc', 'a\r\nc\r\nb'],
  ['a\r\nb', '', 'c\nd', 'a\r\nb\r\nc\r\nd'],
  ['a', 'a', 'b\nc', 'b\nc'],
])('in %j, %j becomes %j', (text, passage, replacement, result) => {
  expect(replacePassage(text, passage, replacement)).toBe(result)
})

test('no text grows beyond all bounds, where each of its letters becomes many', () => {
  const letters = 'a'.repeat(2000)
  expect(() => replacePassage(letters, 'a', letters, true)).toThrow('too long')
})
