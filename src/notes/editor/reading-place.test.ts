import { expect, test } from 'vitest'
import { findPlace } from './reading-place'

test.each([
  ['- [x] Tent and stove', 'Tent and stove'],
  ['> 2. Turn **left**', 'Turn left'],
  ['See [the map](https://site.example/a_(b)) first', 'See the map first'],
  ['See [[Trips/Lake|the plan]] first', 'See the plan first'],
  ['| Mon | Hill |', 'Mon\tHill'],
  ['## 去湖边', '去湖边'],
])('%j and %j are the same line, seen from either side', (written, shown) => {
  const among = (text: string) => ['', 'Something else', text, 'Se']
  const place = (text: string) => ({ lines: [{ text, top: 5 }], share: 0 })
  expect(findPlace(place(written), among(shown))?.index).toBe(2)
  expect(findPlace(place(shown), among(written))?.index).toBe(2)
})

test('of equal lines the one as far down is meant, and of those in sight the first that is there', () => {
  const texts = ['---', 'Again', 'a', 'b', 'Again', 'Again and again']
  const lines = ['---', 'Gone', 'Again', 'b'].map((text, top) => ({ text, top }))
  expect(findPlace({ lines, share: 0.6 }, texts)).toEqual({ index: 4, line: lines[2] })
  expect(findPlace({ lines: lines.slice(0, 2), share: 0.6 }, texts)).toBeNull()
})
