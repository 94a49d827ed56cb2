import { expect, test } from 'vitest'
import { splitMarkdown } from './pieces'

const paragraph = 'Some words here. '.repeat(50).trim()

test('cuts between paragraphs, never within code, formulas or comments', () => {
  const code = `- a\n  \`\`\`\n${'line\n\n'.repeat(500)}\`\`\``
  const formula = `$$\n${'x\n\n'.repeat(500)}$$`
  const comment = `<!-- ${'x\n\n'.repeat(500)} -->`
  const blocks = [paragraph, paragraph, code, formula, comment, 'end']
  expect(splitMarkdown(blocks.join('\n\n')).map((piece) => piece.trim())).toEqual(blocks)
})

test('a long table goes on below its head, a long list with its next item', () => {
  const head = '| a | b |\n|---|---|\n'
  const table = splitMarkdown(`### Title\n${head}${'| c | d |\n'.repeat(900)}`)
  expect(table.length).toBeGreaterThan(1)
  for (const piece of table.slice(1)) expect(piece.startsWith(`${head}| c | d |\n`)).toBe(true)
  expect(table.join('').match(/\| c \| d \|/g)?.length).toBe(900)

  const list = splitMarkdown(`1. a\n   b\n`.repeat(900))
  for (const piece of list) expect(piece).toMatch(/^1\. a\n/)
})

test('what has no blanks is cut as well, but never within code', () => {
  for (const text of ['a`b c`'.repeat(3000), 'a'.repeat(20_000), `see ${'👍'.repeat(10_000)}`]) {
    const pieces = splitMarkdown(text)
    expect(pieces.join('')).toBe(text)
    expect(Math.max(...pieces.map((piece) => piece.length))).toBeLessThanOrEqual(4000)
    for (const piece of pieces) expect(piece).toMatch(/^(?:(?:`b c`)?(?:a`b c`)*a?|a+|see |👍+)$/u)
  }
})

test('each piece gets the definitions that it refers to', () => {
  const text = `[Site][s] ${paragraph}\n\n${paragraph}${paragraph}\n\n[s]\n\n[S]: https://a.example\n[t]: /t`
  const pieces = splitMarkdown(text)
  expect(pieces.map((piece) => piece.includes('https://a.example'))).toEqual([true, false, true])
})

test('a footnote is copied with the code in it', () => {
  const note = '[^1]: Call `run()` first.\n    ```\n    run()\n    ```'
  const pieces = splitMarkdown(`Words[^1]\n\n${`${paragraph}\n\n`.repeat(15)}${note}`)
  expect(pieces.length).toBeGreaterThan(1)
  expect(pieces[0]).toContain(note)
})

test('a head as long as a page is not copied to each row', () => {
  const text = `| ${'a'.repeat(5000)} |\n|---|\n${'| c |\n'.repeat(1000)}`
  expect(splitMarkdown(text).join('')).toBe(text)
})

test('what is indented below a link is text, and a long footnote is copied once', () => {
  const lines = '\n    Indented words.'.repeat(200)
  const refer = (label: string) => `${paragraph} ${label}\n\n`.repeat(40)
  const link = splitMarkdown(`[s]: https://a.example${lines}\n\n${refer('[s]')}`)
  expect(link.join('').match(/Indented/g)).toHaveLength(200)
  expect(link.at(-1)).toContain('https://a.example')

  const notes = splitMarkdown(`[^n]: Long.${lines}\n\n${refer('[^n]')}[^s]: Short.\n    More.`)
  const withNote = notes.map((piece) => piece.match(/Indented/g)?.length ?? 0)
  expect(notes.length).toBeGreaterThan(3)
  expect(withNote.reduce((sum, count) => sum + count)).toBeLessThanOrEqual(400)
  expect(notes[0]).toMatch(/\[\^n\]\n[\s\S]*\[\^n\]: Long/)
})

test('a text does not become many times as long, nor hold up anybody, by what it refers to', () => {
  const labels = Array.from({ length: 200 }, (_, index) => `[${index}]`)
  const definitions = labels.map((label) => `${label}: ${'x'.repeat(1900)}`).join('\n')
  const text = `${`${labels.join('')}\n\n`.repeat(500)}${definitions}`
  expect(splitMarkdown(text).join('').length).toBeLessThan(20 * text.length)
  const before = process.cpuUsage()
  splitMarkdown('\r['.repeat(100_000))
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(1000)
})
