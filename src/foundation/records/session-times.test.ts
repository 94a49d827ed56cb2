import { expect, test } from 'vitest'
import {
  compareByPinnedThenActivity,
  lastMessageCreatedAt,
  laterTimestamp,
  sessionActivityMs,
} from './session-times'

const [early, late] = ['2026-01-01T00:00:00Z', '2026-01-02T00:00:00Z']

test.each([
  [early, late, late],
  [late, undefined, late],
  ['2026-01-01T01:00:00+01:00', early, '2026-01-01T01:00:00+01:00'],
  ['soon', undefined, undefined],
])('the later of %s and %s is %s', (a, b, later) => {
  expect(laterTimestamp(a, b)).toBe(later)
})

test('unreadable times are passed over', () => {
  const messages = [{ createdAt: late }, { createdAt: early }, { createdAt: '' }]
  expect(lastMessageCreatedAt(messages)).toBe(early)
  expect(sessionActivityMs({ lastMessageAt: '', updatedAt: early })).toBe(Date.parse(early))
  expect(sessionActivityMs({})).toBe(0)
})

test('pinned chats come first, then the most active', () => {
  const chat = (pinned: boolean, activity: number) => ({ pinned, activity })
  const chats = [chat(false, 1), chat(false, 3), chat(true, 0), chat(true, 2)]
  expect(chats.sort(compareByPinnedThenActivity)).toEqual([
    chat(true, 2),
    chat(true, 0),
    chat(false, 3),
    chat(false, 1),
  ])
})
