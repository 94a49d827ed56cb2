/*
 * Pins down the edge cases of the settings helpers: separators, empty limits and switches that
 * depend on others.
 */
import { expect, test } from 'vitest'
import { isSwitchUsable, readLimits, splitAllowlist } from './paperclip-settings'

test('ids may be set apart in any way, and count once', () => {
  // Mixes spaces, a newline, a plain and a full-width comma; the second b is dropped and the order
  // kept.
  expect(splitAllowlist(' a, b，b\nc \n\n')).toEqual(['a', 'b', 'c'])
  expect(splitAllowlist(' \n')).toEqual([])
})

test('an emptied limit is not a limit of zero', () => {
  const texts = { dailyWakeLimit: '0', perIssueDailyWakeLimit: ' 8 ', dailyActionLimit: '999' }
  expect(readLimits({ ...texts, maxCommentChars: '4000' })).toEqual({
    dailyWakeLimit: 0,
    perIssueDailyWakeLimit: 8,
    dailyActionLimit: 999,
    maxCommentChars: 4000,
  })
  // A blank among valid numbers voids the whole result, not just its own entry.
  expect(readLimits({ ...texts, maxCommentChars: ' ' })).toBeNull()
  expect(readLimits({ ...texts, maxCommentChars: 'many' })).toBeNull()
})

test('issues are made only by an orbel that may act on its own', () => {
  const isUsable = (enabled: boolean, outboundEnabled: boolean) =>
    isSwitchUsable('allowCreateIssues', { enabled, outboundEnabled })
  // The last pair shows that `outboundEnabled` alone is not enough.
  expect([isUsable(true, true), isUsable(true, false), isUsable(false, true)]).toEqual([
    true,
    false,
    false,
  ])
})
