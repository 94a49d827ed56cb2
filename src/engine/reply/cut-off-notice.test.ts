import { expect, test } from 'vitest'
import {
  closeThinkingBeforeNotice,
  hasCutOffNotice,
  OUTPUT_LIMIT_NOTICE,
  REASONING_LIMIT_NOTICE,
  toolRoundsNotice,
} from './cut-off-notice'

test('a notice that came during the reasoning moves behind it', () => {
  for (const notice of [OUTPUT_LIMIT_NOTICE, REASONING_LIMIT_NOTICE, toolRoundsNotice(15)]) {
    expect(hasCutOffNotice(notice)).toBe(true)
    expect(closeThinkingBeforeNotice(`<think>Hm $& \n\n\n${notice} more`)).toBe(
      `<think>Hm $&  more</think>\n\n${notice}`,
    )
  }
})

test.each([
  ['<think>Hm', '<think>Hm'],
  [`Text\n\n${OUTPUT_LIMIT_NOTICE}`, `Text\n\n${OUTPUT_LIMIT_NOTICE}`],
  ['<think>Output token limit reached?', '<think>Output token limit reached?</think>'],
])('%j without a notice to move', (text, closed) => {
  expect(closeThinkingBeforeNotice(text)).toBe(closed)
})
