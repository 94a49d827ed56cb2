import { expect, test } from 'vitest'
import { shownText, textToFile } from './file-text'

test.each([
  ['a\r\nb', 'a\nb\nc', 'a\r\nb\r\nc'],
  ['a\r\nb\nc', 'a\nnew\nb\nnew\nc', 'a\r\nnew\r\nb\nnew\nc'],
  ['a\r\nb\nc\rd', 'x\nb!\nd', 'x\r\nb!\nd'],
  ['a\r\nb\nc\r\nd', 'a!\nb!\nc!\nd!', 'a!\r\nb!\nc!\r\nd!'],
  ['a\rb\nc', 'a\n\nc', 'a\r\rc'],
  ['\ufeffa\r\n\ufeffb\n', '', '\ufeff'],
  ['', 'a\nb', 'a\nb'],
])('of the file %j, the text %j becomes %j', (file, text, written) => {
  expect(textToFile(text, [file])).toBe(written)
  expect(textToFile(shownText(file), [file])).toBe(file)
})

test('lines that come back end as they did in an older file', () => {
  expect(textToFile('a\nb\nc', ['a\nc', 'a\nb\r\nc'])).toBe('a\nb\r\nc')
})
