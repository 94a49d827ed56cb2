import { expect, test } from 'vitest'
import { swipeDirection, swipeStart } from './edge-swipe'

test.each([
  ['at 150 px of a 320 px window', 150, 320, undefined, false, true],
  ['at 161 px of a 320 px window', 161, 320, undefined, false, undefined],
  ['anywhere while the drawer is open', 300, 320, undefined, true, false],
  ['inside the lightbox', 10, 320, 'lightbox', true, undefined],
  ['at the edge of the desktop viewer', 23, 1000, 'viewer', false, true],
  ['further inside the desktop viewer', 24, 1000, 'viewer', true, undefined],
])('a touch %s', (_, x, width, owner, drawerOpen, fromEdge) => {
  expect(swipeStart(x, width, owner, drawerOpen)?.fromEdge).toBe(fromEdge)
})

test.each([
  [{ left: 0, right: 31, vertical: 34 }, 'right'],
  [{ left: 0, right: 30, vertical: 0 }, null],
  [{ left: 0, right: 90, vertical: 101 }, null],
  [{ left: 50, right: 5, vertical: 10 }, 'left'],
])('a travel of %o', (travel, direction) => {
  expect(swipeDirection(travel)).toBe(direction)
})
