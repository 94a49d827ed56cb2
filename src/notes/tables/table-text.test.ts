import { expect, test } from 'vitest'
import {
  deleteColumn,
  deleteRow,
  deleteTable,
  insertColumn,
  insertRow,
  setCell,
} from './table-edits'
import { editMarkdownTable, parseMarkdownTable, serializeMarkdownTable } from './table-text'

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

const COMPACT = '|a|b|\n|:-|-:|\n| 1|2\\|3 |\n|4|5|'
const EVEN = '| Name |\n|------|\n| Tea  |'
const NEAT = '| a | b |\n| :-- | --: |\n| 1 | 2 |'

test.each([
  ['a cell', COMPACT, setCell(1, 0, 'x|'), '|a|b|\n|:-|-:|\n| x\\||2\\|3 |\n|4|5|'],
  ['a cell at its end', COMPACT, setCell(2, 1, '\\'), '|a|b|\n|:-|-:|\n| 1|2\\|3 |\n|4|\\ |'],
  ['a longer cell', EVEN, setCell(1, 0, 'Teas'), '| Name |\n|------|\n| Teas |'],
  ['a new row', EVEN, insertRow(2), '| Name |\n|------|\n| Tea  |\n|      |'],
  ['a word in an empty cell', '|a  |\n|---|\n|   |', setCell(1, 0, 'x'), '|a  |\n|---|\n| x |'],
  ['a shorter cell', EVEN, setCell(0, 0, 'No'), '| No   |\n|------|\n| Tea  |'],
  ['a new row', COMPACT, insertRow(1), '|a|b|\n|:-|-:|\n|  |  |\n| 1|2\\|3 |\n|4|5|'],
  ['a row less', COMPACT, deleteRow(0), '| 1|2\\|3 |\n|:-|-:|\n|4|5|'],
  ['a row without bars', 'a | b\n-|-\n1 | 2', setCell(1, 0, '- x'), 'a | b\n-|-\n| - x | 2 |'],
  ['a cell', NEAT, setCell(1, 1, 'long'), '| a | b    |\n| :-- | ---: |\n| 1 | long |'],
  ['a new column', NEAT, insertColumn(1), '| a |  | b |\n| :-- | --- | --: |\n| 1 |  | 2 |'],
  ['a column less', COMPACT, deleteColumn(0), '| b    |\n| ---: |\n| 2\\|3 |\n| 5    |'],
  ['nothing', COMPACT, deleteTable, ''],
])('with %s, the table %j keeps its layout', (_, source, edit, edited) => {
  expect(editMarkdownTable(source, edit)).toBe(edited)
})
