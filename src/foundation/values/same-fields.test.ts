import { expect, test } from 'vitest'
import { hasSameFields } from './same-fields'

const list = [1]

test.each([
  [{ id: 'a', list }, { list, id: 'a' }, true],
  [{ id: 'a', list }, { id: 'a', list: [1] }, false],
  [{ id: 'a' }, { id: 'a', list }, false],
  [{ id: 'a', gone: undefined }, { id: 'a', list }, false],
  [{ id: 'a' }, { id: 'a', gone: undefined }, true],
])('%j and %j hold the same: %s', (a, b, expected) => {
  expect(hasSameFields<object>(a, b)).toBe(expected)
})
