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
