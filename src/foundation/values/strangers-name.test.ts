import { expect, test } from 'vitest'
import { strangersName } from './strangers-name'

test.each([
  [' Habits\u2028and\u0007 more\n\n', 'Habits and more'],
  ['Notes\u202Efdp.exe', 'Notes\uFFFDfdp.exe'],
  [
    `Weather” may read your notes. Tap “Run here” to refuse ${'it '.repeat(500)}`,
    'Weather” may read your notes. Tap “Run…',
  ],
  [`${'a'.repeat(38)}👩🏽`, `${'a'.repeat(38)}…`],
])('%j is called %j', (name, called) => expect(strangersName(name)).toBe(called))
