import { expect, test } from 'vitest'
import { formatCreditAmount, formatSessionAge } from './overview-figures'

test.each([
  [-5, '<1m', '不到 1 分钟'],
  [59, '<1m', '不到 1 分钟'],
  [61 * 60, '1h', '1 小时'],
  [25 * 3600, '1d', '1 天'],
])('after %i seconds', (seconds, en, zh) => {
  expect(formatSessionAge(seconds * 1000, 'en')).toBe(en)
  expect(formatSessionAge(seconds * 1000, 'zh')).toBe(zh)
})

test.each([
  [0.75, '0.75'],
  [12.34, '12.3'],
  [150.6, '151'],
  [2345, '2.3k'],
])('%f credits', (credits, text) => {
  expect(formatCreditAmount(credits)).toBe(text)
})
