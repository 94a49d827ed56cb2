import { expect, test } from 'vitest'
import type { ChatMessage } from '../records/chat-records'
import { stampUserMessages, timeNowResult } from './time-for-model'

const message = (change: Partial<ChatMessage> = {}): ChatMessage => ({
  id: 'm1',
  role: 'user',
  content: 'Hi',
  createdAt: '2026-10-06T02:04:59.999Z',
  ...change,
})

test('user messages tell when they were sent', () => {
  const stamp = '[sent 2026-10-06T10:04+08:00 Asia/Shanghai]'
  const untouched = [
    message({ role: 'assistant' }),
    message({ id: 'compaction-1' }),
    message({ createdAt: '' }),
  ]
  expect(
    stampUserMessages([message(), message({ content: '' }), ...untouched], 'Asia/Shanghai'),
  ).toEqual([message({ content: `Hi\n\n${stamp}` }), message({ content: stamp }), ...untouched])
})

test.each([
  ['Asia/Shanghai', '2026-10-06T02:04:09Z', '2026-10-06T10:04:09+08:00 (Tuesday, Asia/Shanghai)'],
  [
    'America/St_Johns',
    '2026-07-01T00:00:00Z',
    '2026-06-30T21:30:00-02:30 (Tuesday, America/St_Johns)',
  ],
  ['UTC', '2026-12-31T00:05:00Z', '2026-12-31T00:05:00+00:00 (Thursday, UTC)'],
])('the time in %s at %s', (zone, time, text) => {
  expect(timeNowResult(new Date(time), zone)).toEqual({
    text,
    summary: `当前时间 ${text.slice(0, 16).replace('T', ' ')}`,
  })
})
