import { expect, test } from 'vitest'
import {
  closeThinkingBeforeNotice,
  hasCutOffNotice,
  outputLimitNotice,
  toolRoundsNotice,
} from './cut-off-notice'

test('a notice that came during the reasoning moves behind it', () => {
  const notices = [outputLimitNotice('Text'), outputLimitNotice('<think>Hm'), toolRoundsNotice(15)]
  expect(new Set(notices).size).toBe(3)
  for (const notice of notices) {
    expect(hasCutOffNotice(notice)).toBe(true)
    expect(closeThinkingBeforeNotice(`<think>Hm $& \n\n\n${notice} more`)).toBe(
      `<think>Hm $&  more</think>\n\n${notice}`,
    )
  }
})

test.each([
  ['<think>Hm', '<think>Hm</think>'],
  [`Text\n\n${toolRoundsNotice(15)}`, `Text\n\n${toolRoundsNotice(15)}`],
  ['<think>Output token limit reached?', '<think>Output token limit reached?</think>'],
])('%j without a notice to move', (text, closed) => {
  expect(closeThinkingBeforeNotice(text)).toBe(closed)
})
