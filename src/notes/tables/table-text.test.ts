import { expect, test } from 'vitest'
import { parseMarkdownTable, serializeMarkdownTable } from './table-text'

test.each([
  ['|a|b|\n|:-|-:|\n|1x|2|', '| a  | b |\n| --- | --- |\n| 1x | 2 |'],
  ['a | b\n--- | ---\n1 | 2', '| a | b |\n| --- | --- |\n| 1 | 2 |'],
  ['| a |\n| --- |\n| x \\| y |', '| a      |\n| ------ |\n| x \\| y |'],
  ['| a |\n| --- |\n| --- |\n|', '| a   |\n| --- |\n| --- |\n|     |'],
  ['| 一 | b |\n|-|-|\n| 1 | 2 | 3 |\n| 4 |', '| 一 | b |\n| --- | --- |\n| 1 | 2 | 3 |\n| 4 |'],
])('the table %j is written as %j, and read as the same', (source, written) => {
  const matrix = parseMarkdownTable(source)
  expect(serializeMarkdownTable(matrix)).toBe(written)
  expect(parseMarkdownTable(written)).toEqual(matrix)
})

test('what is typed into a cell stays in that cell', () => {
  const typed = ['a|b', 'a\\|b', 'end\\', '[[Plan|p]]', '']
  const written = serializeMarkdownTable([['h', 'h', 'h', 'h', 'h'], typed])
  expect(parseMarkdownTable(written)[1]).toEqual(['a|b', 'a|b', 'end\\', '[[Plan|p]]', ''])
  expect(serializeMarkdownTable([])).toBe('')
})
