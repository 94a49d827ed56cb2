import { expect, test } from 'vitest'
import { normalizeTimezoneSetting } from './timezone-setting'

test.each([
  [
    { timezone: ' Asia/Shanghai ', shareTimezoneWithModel: 1 },
    { timezone: 'Asia/Shanghai', shareTimezoneWithModel: true },
  ],
  [{ timezone: ' ' }, { timezone: null, shareTimezoneWithModel: false }],
  [[], null],
  ['UTC', null],
])('the timezone setting %j', (value, expected) => {
  expect(normalizeTimezoneSetting(value)).toEqual(expected)
})
