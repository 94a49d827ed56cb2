import { expect, test } from 'vitest'
import { fileExtension, isHtmlFile, isPresentationFile, isSvgFile } from './file-types'

test.each([
  ['notes/a.b.PNG', 'png'],
  ['v1.2/README', ''],
  ['.env', 'env'],
  ['draft.', ''],
])('the extension of %s is "%s"', (path, extension) => {
  expect(fileExtension(path)).toBe(extension)
})

test.each([
  ['page.HTM', undefined, true],
  ['notes.txt', '\n\n  <!DOCTYPE HTML><p>x', true],
  ['notes.txt', '<html lang="en">', true],
  ['notes.txt', 'About <html>', false],
])('%s with content %j is a web page: %s', (path, content, expected) => {
  expect(isHtmlFile(path, content)).toBe(expected)
})

test('knows drawings by their content and slides by their name', () => {
  expect(isSvgFile('logo', '\n <SVG viewBox="0 0 1 1">')).toBe(true)
  expect(isSvgFile('logo', 'an <svg>')).toBe(false)
  expect([isPresentationFile('a/Q3.PPTX'), isPresentationFile('pptx')]).toEqual([true, false])
})
