import { beforeEach, expect, test } from 'vitest'
import { stubLocalStorage } from '../state/local-store.stub'
import {
  loadReasoningEfforts,
  reasoningEffortLabel,
  reasoningOptionsFor,
  resolveReasoningEffort,
  saveReasoningEffort,
  withReasoningEffortHeader,
} from './reasoning-effort'

const capabilities = {
  supportsReasoning: true,
  reasoningEfforts: ['low', 'high'],
  defaultReasoningEffort: ' low ',
}

let items: Map<string, string>
beforeEach(() => {
  items = stubLocalStorage()
})

test.each([
  ['a model that offers efforts', 'online:m1', {}, true],
  ['an automatic model', 'online:auto', {}, false],
  ['a model without reasoning', 'm1', { supportsReasoning: undefined }, false],
  ['a default that is not offered', 'm1', { defaultReasoningEffort: 'max' }, false],
  ['no default', 'm1', { defaultReasoningEffort: null }, false],
])('efforts to choose from: %s', (_, id, change, offered) => {
  const options = { efforts: ['low', 'high'], defaultEffort: 'low' }
  expect(reasoningOptionsFor(id, { ...capabilities, ...change })).toEqual(
    offered ? options : undefined,
  )
})

test('a chosen effort holds for the model with and without prefix, while it is offered', () => {
  saveReasoningEffort('online:m1', ' high ')
  saveReasoningEffort('auto', 'high')
  saveReasoningEffort('m2', ' ')
  expect(loadReasoningEfforts()).toEqual({ m1: 'high' })
  expect(resolveReasoningEffort('m1', capabilities)).toBe('high')
  expect(resolveReasoningEffort('m2', capabilities)).toBe('low')
  expect(resolveReasoningEffort('m1', { ...capabilities, reasoningEfforts: ['low'] })).toBe('low')
  expect(resolveReasoningEffort('m1', {})).toBeUndefined()
})

test.each(['[]', '{', '{"m1": 3}'])(
  'stored efforts that are unreadable count as none: %s',
  (text) => {
    saveReasoningEffort('m1', 'high')
    for (const key of items.keys()) items.set(key, text)
    expect(loadReasoningEfforts()).toEqual({})
  },
)

test('efforts have names in both languages, and go into a header', () => {
  expect(reasoningEffortLabel(' XHIGH ', 'en')).toBe('Extra high')
  expect(reasoningEffortLabel('minimal', 'zh')).toBe('最低')
  expect(reasoningEffortLabel('Turbo', 'zh')).toBe('Turbo')
  expect(withReasoningEffortHeader({ a: 'b' }, ' high ')).toEqual({
    a: 'b',
    'X-Orbel-Reasoning-Effort': 'high',
  })
  expect(withReasoningEffortHeader({ a: 'b' }, ' ')).toEqual({ a: 'b' })
})
