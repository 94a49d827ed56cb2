import { expect, test } from 'vitest'
import { normalizeMaxToolIterations } from './tool-iterations'

test.each([
  ['7.9', 7],
  [0, 1],
  [500, 100],
  ['many', 25],
  [undefined, 25],
  [Number.NaN, 25],
])('a limit of %j rounds counts as %d', (value, limit) => {
  expect(normalizeMaxToolIterations(value)).toBe(limit)
})
