import { expect, test } from 'vitest'
import { croppedSquare, fittingCrop, zoomedCrop } from './crop-geometry'

const wide = { width: 3000, height: 1000 }
const far = { x: 9999, y: -9999 }

test.each([
  [1, { zoom: 1, x: 240, y: 0 }],
  [2, { zoom: 2, x: 600, y: -120 }],
  [9, { zoom: 6, x: 2040, y: -600 }],
])('at zoom %i the picture still covers the stage', (zoom, fitting) => {
  expect(fittingCrop(wide, { zoom, ...far })).toEqual({ ...fitting, y: fitting.y || -0 })
})

test('what is in the middle stays there, unless the edge would show', () => {
  const crop = { zoom: 2, x: 100, y: 40 }
  const middle = ({ left, top, side }: ReturnType<typeof croppedSquare>) => [
    left + side / 2,
    top + side / 2,
  ]
  const closer = zoomedCrop(wide, crop, 4)
  expect(middle(croppedSquare(wide, closer))).toEqual(middle(croppedSquare(wide, crop)))
  expect(zoomedCrop(wide, closer, 1)).toEqual({ zoom: 1, x: 50, y: 0 })
})

test('the whole stage becomes the avatar', () => {
  expect(croppedSquare(wide, { zoom: 1, x: 240, y: 0 })).toEqual({ left: 0, top: 0, side: 1000 })
  expect(croppedSquare(wide, { zoom: 2, x: 0, y: 120 })).toEqual({ left: 1250, top: 0, side: 500 })
})
