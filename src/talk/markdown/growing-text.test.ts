import { expect, test } from 'vitest'
import { growingMarkdown } from './growing-text'

test.each([
  ['bold that is not closed', 'a **b', 'a **b**'],
  ['bold that is half closed', 'a **b*', 'a **b**'],
  ['bold that has only begun', 'a **', 'a '],
  ['bold that is whole', 'a **b**', 'a **b**'],
  ['italics within bold', '**a *b', '**a *b***'],
  ['a sum', '2 * 3 * 4', '2 * 3 * 4'],
  ['code', 'a `b*c', 'a `b*c`'],
  ['a dash below a line, which would make it a heading', 'a\n-', 'a'],
  ['a number that may begin a list', 'a\n\n12', 'a\n'],
  ['a list', 'a\n- b', 'a\n- b'],
  ['the names of a table', 'a\n\n| b | c |\n|--', 'a'],
  ['a table', '| b | c |\n|--|--|\n| d', '| b | c |\n|--|--|\n| d'],
  ['a link whose address is under way', 'see [b](https://c.ex', 'see b'],
  ['a source whose address is under way', 'so [[1]](https://c.ex', 'so [1]'],
  ['words in brackets behind a note', 'see [[b]](the one', 'see [[b]](the one'],
  ['a picture', 'see ![b](https://c.ex', 'see '],
  ['a block of code', '```\na **b\n-', '```\na **b\n-'],
  ['the end of a block of code', '```\na\n``', '```\na'],
  ['what follows a block of code', '```\n**\n```\na **b', '```\n**\n```\na **b**'],
])('while it grows: %s', (_, text, shown) => {
  expect(growingMarkdown(text)).toBe(shown)
})

test('strange texts do not hold up the screen', () => {
  const start = process.cpuUsage()
  for (const sign of ['*', '[', '`', '|', '- ', '\n', '\t', '[a](', '**a ']) {
    const signs = sign.repeat(60_000 / sign.length)
    growingMarkdown(`${signs}a`)
    growingMarkdown(`a${signs}a`)
  }
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(2000)
})
