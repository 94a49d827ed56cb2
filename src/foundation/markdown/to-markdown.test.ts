import { expect, test } from 'vitest'
import { normalizeLatexDelimiters } from './formulas/text'
import { toMarkdown } from './to-markdown'
import { wikilinksToMarkdownLinks, wikilinkTargetOf } from './wikilink-text'

const LINK = 'http://orbel-wikilink'

test.each([
  ['[[Plans#Budget|the budget]]', `[the budget](${LINK}/Plans)`],
  ['[[C%23 %5B1%5D]]', `[C# &#91;1&#93;](${LINK}/C%2523%20%255B1%255D)`],
  ['[[ a b ]] and [[x|]]', `[a b](${LINK}/a%20b) and [x](${LINK}/x)`],
  ['![[img (1).png|300]]', `![img (1).png|300](${LINK}/img%20%281%29.png%7C300)`],
  ['|[[a\\|b]]|', `|[b](${LINK}/a)|`],
  ['![[a] b.png]] ![[x [[y]]', `![a&#93; b.png](${LINK}/a%5D%20b.png) ![[x [y](${LINK}/y)`],
  ['if `[[ -f x ]]`, then [[x]]', `if \`[[ -f x ]]\`, then [x](${LINK}/x)`],
  ['- ```sh\n  [[ -f x ]]\n  ```\n\n~~~\n[[x]]', '- ```sh\n  [[ -f x ]]\n  ```\n\n~~~\n[[x]]'],
  [
    'so[[1]](https://a.example)[[2]](https://b.example)',
    'so[[1]](https://a.example)[[2]](https://b.example)',
  ],
  ['[[x]](by:me) [[x]](<vault/x y.md>)', `[x](${LINK}/x)(by:me) [[x]](<vault/x y.md>)`],
  ['[[ ]] [[a\nb]]', '[[ ]] [[a\nb]]'],
])('wikilinks in %j', (text, expected) => {
  expect(wikilinksToMarkdownLinks(text)).toBe(expected)
})

test('the target of a wikilink survives its address', () => {
  const [, url] = /\]\((.*)\)/.exec(wikilinksToMarkdownLinks('[[计划 (2)/a%b]]')) ?? []
  expect(wikilinkTargetOf(url)).toBe('计划 (2)/a%b')
  expect(wikilinkTargetOf('https://a.example/')).toBeNull()
  expect(wikilinkTargetOf(`${LINK}/100%`)).toBe('100%')
})

test.each([
  ['\\[ a \\\\[2pt] b \\]', '$$\na \\\\[2pt] b\n$$'],
  ['so \\( x \\) is', 'so $x$ is'],
  ['so [\\[1\\]](https://a.example)', 'so [\\[1\\]](https://a.example)'],
  ['\\begin{align*}\na\n\\end{align}', '$$\n\\begin{align*}\na\n\\end{align}\n$$'],
  ['$\\begin{aligned}a\\end{aligned}', '$\\begin{aligned}a\\end{aligned}'],
  ['$$\n\\begin{cases}a\\end{cases}\n$$', '$$\n\\begin{cases}a\\end{cases}\n$$'],
  ['`\\(x\\)`\n```\n\\[x\\]\n```', '`\\(x\\)`\n```\n\\[x\\]\n```'],
])('formulas in %j', (text, expected) => {
  expect(normalizeLatexDelimiters(text)).toBe(expected)
})

test.each([
  ['prices', 'It costs $5 to $10, not $x^2$.', 'It costs \\$5 to \\$10, not $x^2$.'],
  [
    'a dollar behind amounts',
    '200$, 300$; 机票200$，酒店300$ and US$.',
    '200\\$, 300\\$; 机票200\\$，酒店300\\$ and US\\$.',
  ],
  [
    'formulas behind words',
    'O$(n)$为E$[X]$, 90$^\\circ$, 5$cm$',
    'O$(n)$为E$[X]$, 90$^\\circ$, 5$cm$',
  ],
  ['single signs', 'Use $+$, $/$; $($ or $)$, $,$.', 'Use $+$, $/$; $($ or $)$, $,$.'],
  ['a price in a formula', 'So $\\$5 \\cdot 2$.', 'So $$ \\$5 \\cdot 2 $$.'],
  ['a dollar before code with another', 'Set $A: `B=$A:/x`, *or*', 'Set \\$A: `B=$A:/x`, *or*'],
  ['price levels', 'Sushi: $$ 4.5\nSteak: $$$', 'Sushi: \\$\\$ 4.5\nSteak: \\$\\$\\$'],
  ['a range of price levels', 'Sushi ($$-$$$)', 'Sushi (\\$\\$-\\$\\$\\$)'],
  ['a formula on its line', '$$ x = 1 $$', '$$\nx = 1\n$$'],
  ['a formula within a sentence', 'as \\[x\\] says', 'as \n$$\nx\n$$\n says'],
  ['a formula in a list item', '1. So\n   \\[\n x\n \\]\n2. b', '1. So\n   $$\n   x\n   $$\n2. b'],
  ['a formula in a quote', '> \\[\n> a > b\n> \\]', '> $$\n> a > b\n> $$'],
  ['emphasis in Chinese', '**注意：**请“看**《书》**”', '**注意：**<!---->请“看<!---->**《书》**”'],
  ['an address in Chinese', '见 https://a.example，谢谢', '见 https://a.example<!---->，谢谢'],
  ['an address in a link', '[a](https://b.example/（x）)', '[a](https://b.example/（x）)'],
])('%s', (_what, text, expected) => {
  expect(toMarkdown(text)).toBe(expected)
})

test.each([
  ['formulas that nothing closes', '\\\\[a'],
  ['signs of mathematics behind a dollar', '$ 1', '<a'],
  ['addresses without an end, between code', 'www.a`b`'],
])('%s hold up nobody', (_what, start, rest = start) => {
  const text = start + rest.repeat(50_000)
  const before = process.cpuUsage()
  expect(toMarkdown(text).length).toBeGreaterThanOrEqual(text.length)
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(2000)
})
