import { expect, test } from 'vitest'
import { type Translate, translate } from '@/foundation/i18n/translate'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { sessionPreviewText } from './session-preview'

const t: Translate = (...text) => translate('en', ...text)
const preview = (...contents: string[]) => {
  const messages = contents.map((content) => ({ content }) as ChatMessage)
  return sessionPreviewText({ messages }, { messageCount: messages.length }, t)
}

test.each([
  ['signs and lines', '## Plan\n\n> **Go**  `now`', 'Plan Go now'],
  ['thoughts', '<think>Hm</think>Yes', 'Yes'],
  ['pictures', '![map](a.png) Here [Image: a.png]', 'Here'],
  ['links', 'See [the plan](artifact:a1).', 'See the plan.'],
  ['names of notes', '[[a/trip.md|Trip]] and [[Home#Attic]]', 'Trip and Home'],
  ['embedded files', '![[map.png|120]] ![[Packing|What to pack]]', 'map.png What to pack'],
  ['tables', '| Day | Km |\n| --- | ---: |\n| Sat | 9 |', 'Day | Km Sat | 9'],
  ['a long text', 'x'.repeat(200), 'x'.repeat(120)],
])('%s', (_what, content, text) => expect(preview(content)).toBe(text))

test('goes back to the newest words, else counts the messages', () => {
  expect(preview('Hello', '<think>not finished', '[Image: photo]')).toBe('Hello')
  expect(preview('<think>not finished')).toBe('1 message')
  expect(preview()).toBe('')
})

test('a chat that is not on the device shows what was said last there, else how much', () => {
  const listed = { messageCount: 12 }
  expect(sessionPreviewText({ messages: [] }, { ...listed, lastWords: 'Bye' }, t)).toBe('Bye')
  expect(sessionPreviewText({ messages: [] }, listed, t)).toBe('12 messages')
})
