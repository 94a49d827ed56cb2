import { expect, test } from 'vitest'
import { cutIntoSections } from './note-sections'

test('cuts a long note where nothing goes on', () => {
  const parts = [
    'One long paragraph.\n\n',
    '```js\nconst a = 1\n\n\nconst b = 2\n```\n\n',
    '$$\na\n\nb\n$$\n\n',
    '- an item\n\n  and its second paragraph\n\n',
    'The end, without a line end',
  ]
  expect([...cutIntoSections(parts.join(''), 10)]).toEqual(parts)
})

test('gives each part the links that it uses', () => {
  const text = 'See [the map].\n\nAnd more text.\n\n[the map]: https://map.example'
  const [first, second] = [...cutIntoSections(text, 10)]
  expect(first).toContain('[the map]: https://map.example')
  expect(second).toBe('And more text.\n\n')
})

test('a long line of backticks holds up nobody', () => {
  const line = `${'`'.repeat(100_000)} \``
  const before = process.cpuUsage()
  expect([...cutIntoSections(line)]).toEqual([line])
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(1000)
})
