import { expect, test } from 'vitest'
import { appendLine } from './composer-state'

test.each([
  ['', 'New', 'New'],
  [' \n', 'New', 'New'],
  ['Old \n', 'New', 'Old\nNew'],
  ['Old ', '', 'Old '],
])('%j followed by %j is %j', (draft, line, text) => {
  expect(appendLine(draft, line)).toBe(text)
})
