import { expect, test } from 'vitest'
import { clampPanOffset, movedByFingers, type Point, swipeMeaning } from './zoom-geometry'

test.each<[name: string, moved: [number, number], elapsed: number, meaning: string | null]>([
  ['a flick to the left', [-60, 10], 50, 'next'],
  ['a flick to the right', [60, -10], 50, 'previous'],
  ['the same way, slowly', [-60, 10], 1000, null],
  ['slow, but far', [-91, 0], 1000, 'next'],
  ['too short, however fast', [-55, 0], 16, null],
  ['across the corner', [-100, 80], 100, null],
  ['a pull down', [20, 120], 400, 'close'],
  ['a push up', [0, -120], 100, null],
])('%s', (_name, [x, y], elapsed, meaning) => {
  expect(swipeMeaning({ x, y }, elapsed)).toBe(meaning)
})

test('an enlarged image can be moved a little beyond its edge, an unzoomed one not at all', () => {
  const stage = { width: 400, height: 800 }
  const far: Point = { x: -1000, y: 1000 }
  expect(clampPanOffset(far, 2, stage)).toEqual({ x: -224, y: 424 })
  expect(clampPanOffset(far, 1.03, stage)).toEqual({ x: 0, y: 0 })
})

test('what lies between two fingers stays between them', () => {
  const image = { scale: 1.5, x: 30, y: -10 }
  const from = [
    { x: -50, y: 20 },
    { x: 50, y: 20 },
  ]
  const to = [
    { x: -90, y: 60 },
    { x: 110, y: 60 },
  ]
  const moved = movedByFingers(image, from, to, (scale) => scale)
  expect(moved.scale).toBe(3)
  const inImage = (point: Point, { scale, x, y }: typeof image) => [
    (point.x - x) / scale,
    (point.y - y) / scale,
  ]
  expect(inImage({ x: 10, y: 60 }, moved)).toEqual(inImage({ x: 0, y: 20 }, image))
})
