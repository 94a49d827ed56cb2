import { expect, test } from 'vitest'
import { GENERAL_TEXTS } from './general-texts'
import { MARKET_TEXTS } from './market-texts'
import { RUNNER_TEXTS } from './runner-texts'
import { SETTINGS_TEXTS } from './settings-texts'
import { translateMiniprog } from './use-miniprog-t'

test('both languages take the same variables', () => {
  const variables = (text: string) => [...new Set(text.match(/\{\w+\}/g))].sort()
  const tables = { ...GENERAL_TEXTS, ...RUNNER_TEXTS, ...SETTINGS_TEXTS, ...MARKET_TEXTS }
  for (const [key, [english, chinese]] of Object.entries(tables)) {
    expect([key, variables(chinese)]).toEqual([key, variables(english)])
  }
})

test('a word of the service that nobody knows is shown as it is', () => {
  const t = translateMiniprog('zh')
  expect(t('miniprog.count', { count: 0 })).toBe('0 个小程序')
  expect(t('miniprog.cap.note.quantum')).toBe('miniprog.cap.note.quantum')
  expect(t('miniprog.toString')).toBe('miniprog.toString')
})
