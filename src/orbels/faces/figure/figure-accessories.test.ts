/*
 * Checks when an ear cup goes behind the body: the limit is a sine of 0.02, which lies between 1
 * degree (0.017) and 2 degrees (0.035).
 */
import { expect, test } from 'vitest'
import { figureAccessory } from './figure-accessories'

test.each([
  [1, []],
  [2, ['right']],
  [-2, ['left']],
])('turned by %d degrees, the body hides the ear cups %j', (yaw, hidden) => {
  const pieces = figureAccessory('headphones', 'circle', yaw)
  expect(pieces.filter(({ isBehind }) => isBehind).map(({ name }) => name)).toEqual(hidden)
})
