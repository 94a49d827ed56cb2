import { expect, test } from 'vitest'
import { currentPackIndex, defaultPackMode, type PackMeta, stepPackIndex } from './files'

test.each<[PackMeta, string]>([
  [{}, 'browse'],
  [{ kind: 'album', layout: 'sheet' }, 'browse'],
  [{ kind: 'artboard', layout: 'sheet' }, 'sheet'],
  [{ kind: 'artboard', layout: 'grid' }, 'gallery'],
  [{ kind: 'artboard', spec: 1, layout: 'sequence' }, 'sequence'],
  [{ kind: 'artboard', spec: 2, layout: 'sequence' }, 'browse'],
])('a pack with %j opens as %s', (meta, mode) => {
  expect(defaultPackMode(meta)).toBe(mode)
})

test('steps start at the near end and stop at the far one', () => {
  const items = ['a', 'b', 'c'].map((path) => ({ file: { path } }))
  expect(currentPackIndex(items, null, 'browse')).toBe(-1)
  expect(currentPackIndex(items, null, 'sheet')).toBe(0)
  expect(currentPackIndex([], null, 'sheet')).toBe(-1)
  expect(currentPackIndex(items, 'gone', 'sequence')).toBe(-1)
  expect([stepPackIndex(-1, 1, 3), stepPackIndex(-1, -1, 3)]).toEqual([0, 2])
  expect([stepPackIndex(0, -1, 3), stepPackIndex(1, 1, 3), stepPackIndex(2, 1, 3)]).toEqual([
    0, 2, 2,
  ])
})
