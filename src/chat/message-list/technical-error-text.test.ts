import { expect, test } from 'vitest'
import { isTechnicalErrorText } from './technical-error-text'

test.each([
  'Invalid `prisma.chat.findMany()` invocation',
  'Failed\n    at handle',
  'typeerror: x is undefined',
  'connect ECONNREFUSED 10.0.0.1',
  'cannot open /data/chat.db',
  'called at run (main.js:1)',
  'x'.repeat(241),
])('technical: %j', (text) => expect(isTechnicalErrorText(text)).toBe(true))

test.each([
  'The model is busy. Look at it again later (or switch models).',
  '本月积分已用完。',
  'x'.repeat(240),
])('for the user: %j', (text) => expect(isTechnicalErrorText(text)).toBe(false))
