/*
 * Checks that yaws of 90 and -90 degrees are drawn like 60 and -60.
 */
import { expect, test } from 'vitest'
import { figureLayerTransform, figureSidePath } from './figure-outline'

test('a figure turns no further than its face can be seen', () => {
  expect(figureSidePath('leaf', 90)).toBe(figureSidePath('leaf', 60))
  expect(figureLayerTransform(4, -90)).toBe(figureLayerTransform(4, -60))
})
