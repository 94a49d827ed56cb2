import { expect, test } from 'vitest'
import type { MessageReaction } from './chat-records'
import { normalizeReactions, toggleUserReaction } from './message-reactions'

const reaction = (emoji: string, by: MessageReaction['by']): MessageReaction => ({
  emoji,
  by,
  createdAt: '2026-01-01T00:00:00.000Z',
})

test('the user has an emoji once, newest last, and never touches those of the assistant', () => {
  const before = [reaction('👍', 'user'), reaction('👍', 'assistant'), reaction('🎉', 'user')]
  const again = toggleUserReaction(before, '👍', true, '2026-02-02T00:00:00.000Z')
  expect(again.map(({ emoji, by }) => emoji + by)).toEqual(['👍assistant', '🎉user', '👍user'])
  expect(toggleUserReaction(again, '👍', false)).toEqual([before[1], before[2]])
  expect(toggleUserReaction(undefined, '👀', false)).toEqual([])
})

test('unusable reactions are dropped', () => {
  const valid = reaction('👍', 'user')
  expect(normalizeReactions([valid, { emoji: 1, by: 'user' }, { emoji: '👍', by: 'bot' }])).toEqual(
    [valid],
  )
  expect(normalizeReactions([null])).toBeUndefined()
  expect(normalizeReactions({})).toBeUndefined()
})
