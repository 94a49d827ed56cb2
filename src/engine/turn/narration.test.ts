import { expect, test } from 'vitest'
import {
  normalizeDeliveryMode,
  normalizeNarrationPolicy,
  shouldCommitIterationScratch,
  shouldFlushDeliveryChunk,
  visibleBodyFromScratch,
} from './narration'

test.each([
  ['a short remark', 'Let me look.', false],
  ['a long one', 'a'.repeat(120), true],
  ['reasoning of any length', `<think>${'a'.repeat(500)}</think>`, false],
  ['four lines', 'a\n\nb\nc\nd', true],
  ['a heading', 'So:\n## Plan', true],
  ['a table', '| A | B |\n|---|:--|', true],
  ['a hash tag', '#plan', false],
])('before a tool call %s is kept: %#', (_, text, kept) => {
  expect(shouldCommitIterationScratch(text)).toBe(kept)
  expect(shouldCommitIterationScratch(text, 'accumulate')).toBe(true)
  expect(shouldCommitIterationScratch(text, 'discard')).toBe(false)
})

test('a chunk ends where there is something to read', () => {
  expect(visibleBodyFromScratch('<think>a</think> b <think>c')).toBe('b')
  expect(shouldFlushDeliveryChunk('b', 'flush-chunks')).toBe(true)
  expect(shouldFlushDeliveryChunk('<think>c', 'flush-chunks')).toBe(false)
  expect(shouldFlushDeliveryChunk('b')).toBe(false)
})

test('unknown settings give the defaults', () => {
  expect([normalizeNarrationPolicy('all'), normalizeNarrationPolicy('discard')]).toEqual([
    'discard-short',
    'discard',
  ])
  expect([normalizeDeliveryMode(1), normalizeDeliveryMode('flush-chunks')]).toEqual([
    'stream-live',
    'flush-chunks',
  ])
})
