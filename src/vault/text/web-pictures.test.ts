import { expect, test } from 'vitest'
import { linkWebPictures } from './web-pictures'

const A = 'https://a.example/x.png?d=secret'
const link = (content: string, known = {}) => linkWebPictures(content, { messages: [], ...known })

test.each([
  ['within a text', `See ![the map](${A} "Map").`, `See [the map](${A} "Map").`],
  ['without a description', `![](${A})`, `[a.example](${A})`],
  ['between angles', `![x](<${A}>)`, `[x](<${A}>)`],
  ['by a label', `![x][m] ![m]\n\n[m]: ${A}`, `[x][m] [m]\n\n[m]: ${A}`],
  ['as an embed', `![[${A}.png]]`, `[a.example](${A}.png)`],
  ['as HTML', `<img alt="x" src='${A}'>`, `[x](${A})`],
  ['that is a link', `[![x](${A})](https://b.example)`, '[x](https://b.example)'],
  ['in a callout', `> [!tip]\n> ![x](${A})`, `> [!tip]\n> [x](${A})`],
  ['in a table', `| a |\n|---|\n| \`![x](${A})\` |`, `| a |\n|---|\n| \`[x](${A})\` |`],
  ['in a row without bars', `a|\n-|\n\`![x](${A})\``, `a|\n-|\n\`[x](${A})\``],
  ['with a width, in a table', `| ![[${A}\\|300]] |`, `| [a.example](${A}) |`],
  ['in a list', `- a\n  - ![x](${A})`, `- a\n  - [x](${A})`],
  ['in the description of another', `![a ![b](${A})](${A})`, `[a [b](${A})](${A})`],
  ['behind an exclamation mark', `!![x](${A})`, `[x](${A})`],
  ['in a formula', `$![x](${A})$`, `$[x](${A})$`],
  ['behind a formula', `$$\nx\`\n$$\n![x](${A}) \``, `$$\nx\`\n$$\n[x](${A}) \``],
  ['above the text', `---\na: ![x](${A})\n---\n`, `---\na: [x](${A})\n---\n`],
  ['in what only the editor draws', `    ![x](${A})`, `    [x](${A})`],
  ['behind odd line ends', `\`\`\`\r\`\`\`\r\t![x](${A})`, `\`\`\`\r\`\`\`\r\t[x](${A})`],
  ['in the manner of a path', '![x](//a.example/x.png)', '[x](//a.example/x.png)'],
  ['with turned strokes', '![x](\\\\\\\\a.example/x.png)', '[x](\\\\\\\\a.example/x.png)'],
  ['with hidden letters', '![x](&#104;ttps://a.example/x)', '[x](&#104;ttps://a.example/x)'],
])('a picture from the web %s becomes a link', (_, content, expected) => {
  expect(link(content)).toBe(expected)
})

test.each([
  ['of the vault', '![x](pics/cat.png) ![[cat.png]] ![y](data:image/png;base64,AA)'],
  ['in code', `\`\`\`md\n![x](${A})\n\`\`\`\n\`![x](${A})\``],
])('pictures %s stay', (_, content) => {
  expect(link(content)).toBe(content)
})

test('what the user has written, or had in the note, stays a picture', () => {
  const mine = '![x](https://me.example/%E5%9B%BE.png)'
  const messages = ['100 % sure:把https://me.example/图.png放进去']
  expect(link(`${mine} ![x](${A})`, { messages })).toBe(`${mine} [x](${A})`)
  expect(link(`${mine} ![new](${A})`, { before: `![x](${A})` })).toContain(`![new](${A})`)
  // What is asked for could say something by its form.
  for (const form of ['https://me.example/%E5%9B%BE.%70ng', 'https://me.example/图.p']) {
    expect(link(`![x](${form})`, { messages })).toBe(`[x](${form})`)
  }
  // A link in it could have been the agent's own.
  expect(link(`![x](${A})`, { before: `[x](${A})` })).toBe(`[x](${A})`)
})

test('a picture in the last part of a long note is found as well', () => {
  const text = 'Words of a long note.\n\n'.repeat(2000)
  expect(link(`${text}![x](${A})`)).toBe(`${text}[x](${A})`)
})

test('a program holds up nobody with a note full of pictures', () => {
  const before = process.cpuUsage()
  expect(link('!![x](//a.example) '.repeat(100_000))).not.toContain('!')
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(3000)
})
