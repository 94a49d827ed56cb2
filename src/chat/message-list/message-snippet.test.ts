import { expect, test } from 'vitest'
import { messageSnippet } from './message-snippet'

const image = { mimeType: 'image/png', base64: '' }

test.each([
  ['<think>Hm</think> One\n\n two ', undefined, 'One two'],
  ['## **Done:** see [plan](artifact:a1)\n> `MY_KEY` 2*3', undefined, 'Done: see plan MY_KEY 2*3'],
  ['a'.repeat(36), undefined, 'a'.repeat(36)],
  [`${'a'.repeat(35)}😀b`, undefined, `${'a'.repeat(35)}…`],
  [' ', [image], '[Image]'],
  ['', undefined, '…'],
])('%j reads %3$j in one line', (content, images, snippet) => {
  expect(messageSnippet({ content, images }, '[Image]')).toBe(snippet)
})
