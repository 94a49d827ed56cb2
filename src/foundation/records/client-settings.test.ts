import { expect, test } from 'vitest'
import {
  isValidChatSettings,
  isValidHarnessSettings,
  isValidOrbelMemorySettings,
  normalizeChatSettings,
  normalizeHarnessSettings,
  normalizeOrbelMemorySettings,
} from './client-settings'

test.each([
  ['an old record', { generateTitles: false }, true],
  ['no title setting', { freeChatDefault: true }, false],
  ['an empty window', { generateTitles: true, imageReplayWindowTurns: 0 }, false],
  ['an unknown strategy', { generateTitles: true, imageReplayStrategy: 'none' }, false],
  ['a list', [], false],
])('stored chat settings: %s', (_, stored, valid) => {
  expect(isValidChatSettings(stored)).toBe(valid)
})

test('chat settings fill in what is missing or null', () => {
  expect(normalizeChatSettings({ generateTitles: false, freeChatDefault: null })).toStrictEqual({
    generateTitles: false,
    imageReplayStrategy: 'rolling-window',
    imageReplayWindowTurns: 2,
    freeChatDefault: true,
    pairReorderDefault: false,
    showReplyLinksDefault: false,
    instantOrbelDefault: true,
  })
})

test('one memory setting out of range gives the whole default record', () => {
  const defaults = normalizeOrbelMemorySettings()
  expect(isValidOrbelMemorySettings(defaults)).toBe(true)
  expect(normalizeOrbelMemorySettings({ maxTimersPerOrbel: 5, maxBytes: null })).toStrictEqual({
    ...defaults,
    maxTimersPerOrbel: 5,
  })
  expect(normalizeOrbelMemorySettings({ maxTimersPerOrbel: 5, maxBytes: 1000 })).toEqual(defaults)
  expect(normalizeOrbelMemorySettings({ dreamingWindowStart: '24:00' })).toEqual(defaults)
})

test.each([
  [100, 100],
  [101, 25],
  [2.5, 25],
  [null, 25],
])('a limit of %s tool calls becomes %s', (stored, limit) => {
  expect(normalizeHarnessSettings({ maxToolCallsPerTurn: stored })).toEqual({
    maxToolCallsPerTurn: limit,
  })
  expect(isValidHarnessSettings({ maxToolCallsPerTurn: stored })).toBe(stored === limit)
})
