import { expect, test } from 'vitest'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { applyHarnessTrim, buildCompactionSummaryMessage } from './history-compaction'

const limits = { contextWindow: 4000 }
const BUDGET_CHARS = 1152 * 4

const say = (role: ChatMessage['role'], content: string): ChatMessage => ({
  id: '',
  role,
  content,
  createdAt: '',
})

/** So many questions, each with its reply; the first reply is long. */
function history(turns: number, first = 'x'.repeat(BUDGET_CHARS)): ChatMessage[] {
  return Array.from({ length: turns }, (_, turn) => [
    say('user', 'Why?'),
    say('assistant', turn === 0 ? first : 'So.'),
  ]).flat()
}

test('only the old part of a long history is shortened', () => {
  const result = `<orbel-tool-result name="x">\n${'r'.repeat(10_000)}\n</orbel-tool-result>`
  const messages = history(8, `Read:\n${result}`)
  const before = structuredClone(messages)
  const compaction = applyHarnessTrim(messages, limits)
  const cutResult = result.replace(/r{401,}/, `${'r'.repeat(400)}… [truncated for compaction]`)
  expect(compaction).toMatchObject({
    applied: true,
    strategy: 'harness-trim',
    sourceTurnRange: [1, 3],
    compactBeforeIndex: 5,
  })
  expect(compaction.messages).toEqual(messages.with(1, say('assistant', `Read:\n${cutResult}`)))
  expect(compaction.tokenAfter).toBeLessThan(compaction.tokenBefore)
  expect(messages).toEqual(before)
})

test('a long text keeps its beginning, and no half characters', () => {
  const compaction = applyHarnessTrim(history(8, `${'a'.repeat(1199)}${'😀'.repeat(3000)}`), limits)
  expect(compaction.messages[1]?.content).toBe(`${'a'.repeat(1199)}… [truncated for compaction]`)
})

test.each([
  ['fits', history(8, 'x'.repeat(BUDGET_CHARS - 15 * 4))],
  ['has only six replies', history(6)],
  ['has one user message', history(8).filter(({ role }, index) => index === 0 || role !== 'user')],
  ['is long for its many short messages', history(1000, 'So.')],
])('a history that %s stays as it is', (_, messages) => {
  const compaction = applyHarnessTrim(messages, limits)
  expect(compaction.applied).toBe(false)
  expect(compaction.messages).toBe(messages)
  expect(compaction.tokenAfter).toBe(compaction.tokenBefore)
})

test('a summary stands as a message that gets no time stamp', () => {
  expect(buildCompactionSummaryMessage(' All. ', 'g1', 'now')).toEqual({
    id: 'compaction-g1',
    role: 'user',
    content: '[Earlier conversation summary — compaction-generation-id=g1]\nAll.',
    createdAt: 'now',
  })
})
