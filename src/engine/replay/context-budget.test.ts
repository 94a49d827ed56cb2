import { expect, test } from 'vitest'
import {
  compactionBudget,
  estimateRequestTokens,
  estimateTokens,
  resolveContextWindow,
} from './context-budget'

test.each([
  ['', 0],
  ['abcd', 1],
  ['中文', 3],
  ['a中', 2],
  ['カ'.repeat(100), 150],
])('%j takes %d tokens', (text, tokens) => {
  expect(estimateTokens(text)).toBe(tokens)
})

test.each([
  [{}, 128_000],
  [{ contextWindow: 200_000 }, 128_000],
  [{ contextWindow: 32_000.5, effectiveContextWindow: 0 }, 32_000],
  [{ contextWindow: 200_000, effectiveContextWindow: 150_000 }, 150_000],
  [{ contextWindow: 100_000, effectiveContextWindow: 150_000 }, 100_000],
  [{ effectiveContextWindow: 300_000 }, 300_000],
])('a model with %j is given %d tokens', (model, window) => {
  expect(resolveContextWindow(model)).toBe(window)
})

test.each([
  [{}, 93_184, 8192],
  [{ contextWindow: 32_000 }, 18_176, 6400],
  [{ contextWindow: 200_000, maxOutputTokens: 100_000 }, 142_592, 16_384],
  [{ contextWindow: 4000 }, 1152, 1024],
  [{ contextWindow: 2000 }, 1024, 1024],
])(
  'with limits %j the history may take %d tokens beside an answer of %d',
  (limits, budget, answer) => {
    expect(compactionBudget(limits)).toBe(budget)
    expect(estimateRequestTokens([], limits)).toBe(640 + 384 + answer)
  },
)
