import { expect, test } from 'vitest'
import {
  findModelByName,
  formatMultiplier,
  modelLacksVision,
  normalizeAvailableModel,
} from './model-entries'

test('what is known of a model comes from the entry, and of its reasoning from its capabilities', () => {
  expect(
    normalizeAvailableModel({
      name: 'm1',
      multiplier: '2',
      outputMultiplier: 3,
      supportsVision: false,
      reasoningEfforts: ['min'],
      defaultReasoningEffort: null,
      contextWindow: 1000,
      effectiveContextWindow: 0,
      capabilities: {
        supportsVision: true,
        supportsTools: true,
        reasoningEfforts: ' low, high,low,, ',
        defaultReasoningEffort: ' ',
        contextWindow: 2000,
        effectiveContextWindow: 500,
      },
    }),
  ).toStrictEqual({
    name: 'm1',
    multiplier: 1,
    outputMultiplier: 3,
    supportsVision: false,
    capabilities: {
      supportsVision: false,
      supportsTools: true,
      reasoningEfforts: ['low', 'high'],
      defaultReasoningEffort: null,
      contextWindow: 1000,
      effectiveContextWindow: 500,
    },
  })
  expect(normalizeAvailableModel({ capabilities: [] })).toStrictEqual({ name: '', multiplier: 1 })
})

test('a model sees images unless it is known not to', () => {
  const blind = normalizeAvailableModel({ name: 'm1', capabilities: { supportsVision: false } })
  expect(modelLacksVision('online:m1', blind)).toBe(true)
  expect(modelLacksVision('online:auto', blind)).toBe(false)
  expect(modelLacksVision(undefined, blind)).toBe(false)
  expect(modelLacksVision('m2', normalizeAvailableModel({ name: 'm2' }))).toBe(false)
  expect(findModelByName([blind], 'online:m1')).toBe(blind)
})

test.each([
  [1, '1x'],
  [1.5, '1.5x'],
  [0.333, '0.33x'],
  [Number.NaN, undefined],
])('a cost factor of %s reads %s', (multiplier, text) => {
  expect(formatMultiplier(multiplier)).toBe(text)
})
