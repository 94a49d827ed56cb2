import { expect, test } from 'vitest'
import {
  canBeginThinking,
  displayContentForRole,
  isThinkingBlockOpen,
  splitThinking,
} from './thinking-text'

test.each([
  ['<think> a </think><THINK>b</THINK> c ', { thinking: 'a\n\nb', partial: '', body: 'c' }],
  ['b<think> c', { thinking: '', partial: 'c', body: 'b' }],
  ['Is 2 < 3, or 3 <', { thinking: '', partial: '', body: 'Is 2 < 3, or 3 <' }],
  ['<b>Bold</b> and a < b', { thinking: '', partial: '', body: '<b>Bold</b> and a < b' }],
  [
    'A ```xml\n<orbel-tool name="x">{}</orbel-tool>\n``` B <orbel-tool>{"na',
    { thinking: '', partial: '', body: 'A  B' },
  ],
  [
    '<orbel-tool>{}</orbel-tool>```js\n1\n```',
    { thinking: '', partial: '', body: '```js\n1\n```' },
  ],
  [
    '```js\n1\n```\n\n<orbel-tool name="x">{}</orbel-tool>\nB',
    { thinking: '', partial: '', body: '```js\n1\n```\n\n\nB' },
  ],
  [
    'A ```xml\n<orbel-tool>{}</orbel-tool>\n<orbel-tool>{}</orbel-tool>\n``` B',
    { thinking: '', partial: '', body: 'A  B' },
  ],
  [
    'A<orbel-tool-result id="1">\nOK\n</orbel-tool-result>B',
    { thinking: '', partial: '', body: 'AB' },
  ],
])('%j is split into reasoning and reply', (text, split) => {
  expect(splitThinking(text)).toEqual(split)
})

test.each([
  'Models write `<think>` first, then `</think>`.',
  'Call it by `<orbel-tool name="x">`, as here: ``a ` <orbel-artifact>{}</orbel-artifact>``.',
  '```xml\n<think>\n```\nAll before the end tag are thoughts.',
  '~~~\n<orbel-tool>\n```\n~~~\nThat is how it begins.',
  'A lone ` and another\nline with ` in it',
])('%j is text, whatever it speaks of', (text) => {
  const thoughts = '<think>`Hm ```\n</think>'
  expect(splitThinking(thoughts + text)).toEqual({ thinking: '`Hm ```', partial: '', body: text })
  expect(displayContentForRole('assistant', thoughts + text)).toBe(text)
  expect(isThinkingBlockOpen(text)).toBe(false)
})

test('thoughts are found behind marks that open no code', () => {
  const text = "It`s ```late<think>so</think>\n```js\n'<think>'\n```\n<think>and"
  expect(splitThinking(text)).toEqual({
    ...{ thinking: 'so', partial: 'and' },
    body: "It`s ```late\n```js\n'<think>'\n```",
  })
})

test('a tag that is still arriving is not shown', () => {
  expect(splitThinking('Hello <thi', { isGrowing: true }).body).toBe('Hello')
  expect(splitThinking('<', { isGrowing: true }).body).toBe('')
})

test('no reasoning begins in the middle of code', () => {
  expect(
    ['Text', '```js\nlet a', 'Use `a', '```js\n```\n', '<think>`a</think>'].map(canBeginThinking),
  ).toEqual([true, false, false, true, true])
})

test('patterns take no longer for repeated pieces', () => {
  const before = process.cpuUsage()
  const pieces = ['`', '` ', '``` ', '```\n', '<think>', '<orbel-tool ', '`<think>', '~~~\n<']
  const texts = pieces.map((piece) => piece.repeat(200_000 / piece.length))
  const spansBehindBlanks = `${' '.repeat(150_000)}${'`a` '.repeat(50_000)}<think>`
  for (const text of [...texts, spansBehindBlanks]) {
    displayContentForRole('assistant', text)
    splitThinking(text)
    canBeginThinking(text)
  }
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(3000)
})

test('only replies lose their reasoning when read again', () => {
  const text = '<think>a</think> b <orbel-artifact>{}</orbel-artifact>'
  expect(displayContentForRole('assistant', text)).toBe('b')
  expect(displayContentForRole('user', text)).toBe('<think>a</think> b ')
})
