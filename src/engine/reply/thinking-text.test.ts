import { expect, test } from 'vitest'
import {
  applyReasoningToContent,
  closeThinkingIfOpen,
  displayContentForRole,
  splitThinking,
} from './thinking-text'

test.each([
  ['<think> a </think><THINK>b</THINK> c ', { thinking: 'a\n\nb', partial: '', body: 'c' }],
  ['b<think> c', { thinking: '', partial: 'c', body: 'b' }],
  ['Hello <thi', { thinking: '', partial: '', body: 'Hello' }],
  ['<th', { thinking: '', partial: '', body: '' }],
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
    'A<orbel-tool-result id="1">\nOK\n</orbel-tool-result>B',
    { thinking: '', partial: '', body: 'AB' },
  ],
])('%j is split into reasoning and reply', (text, split) => {
  expect(splitThinking(text)).toEqual(split)
})

test('tool markers can stay in the reply', () => {
  const call = '<orbel-tool>{}</orbel-tool>'
  expect(splitThinking(`<think>a</think>${call}`, { stripOrbelToolMarkers: false }).body).toBe(call)
})

test('reasoning goes on in an open block or begins one', () => {
  const begun = applyReasoningToContent('Text', 'a')
  expect(begun).toBe('Text<think>a')
  expect(applyReasoningToContent(begun, 'b')).toBe('Text<think>ab')
  expect(applyReasoningToContent('Text', '')).toBe('Text')
  expect(closeThinkingIfOpen(begun)).toBe('Text<think>a</think>')
  expect(closeThinkingIfOpen('<think>a</think>')).toBe('<think>a</think>')
})

test('only replies lose their reasoning when read again', () => {
  const text = '<think>a</think> b <orbel-artifact>{}</orbel-artifact>'
  expect(displayContentForRole('assistant', text)).toBe('b')
  expect(displayContentForRole('user', text)).toBe('<think>a</think> b ')
})
