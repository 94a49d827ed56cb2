import { expect, test } from 'vitest'
import { parseFrontMatter } from './front-matter'

const read = (...lines: string[]) => parseFrontMatter(['---', ...lines, '---', ''].join('\n'))

test.each([
  ["tags: [a, 'b, c', d]", ['a', 'b, c', 'd']],
  ['tags:\n  - a\n- b # two', ['a', 'b']],
  ['n: 007', 7],
  ['n: -1.50', -1.5],
  ['n: 1e3', '1e3'],
  ['v: 1.0.2', '1.0.2'],
  ['flag: true', true],
  ['flag: True', 'True'],
  ['flag: ~', null],
  ['q: "two\\nlines \\"here\\"" # note', 'two\nlines "here"'],
  ["q: 'it''s'", "it's"],
  ['c: x # note', 'x'],
  ['url: a#b', 'a#b'],
  ['标题 : 周报', '周报'],
  ['text: |\n    one\n      two\n\n    three\n\n', 'one\n  two\n\nthree'],
  ['text: >-\n  one\n  two\n\n  three', 'one two\nthree'],
  ['__proto__: x', 'x'],
])('reads %j', (line, value) => {
  const { data, error } = read(line)
  expect(error).toBeUndefined()
  expect(Object.values(data)).toEqual([value])
})

test('keeps what it can read and names the lines that it cannot', () => {
  const { data, body, error } = parseFrontMatter(
    '\ufeff---\r\na: 1\r\nb:x\r\nc:\r\n  d: 1\r\na: 2\r\n...\r\n\r\n\r\n  Text\r\n',
  )
  expect(data).toEqual({ a: 2, c: null })
  expect(error).toBe('could not read front matter line(s) 3, 5')
  expect(body).toBe('  Text\n')
})

test.each([
  ['Text\r\n---\r\n', undefined],
  ['\n---\na: 1\n---\n', undefined],
  ['---\na: 1\n', 'front matter is not closed with ---'],
])('%j is all body', (text, error) => {
  expect(parseFrontMatter(text)).toEqual({ data: {}, body: text, error })
})
