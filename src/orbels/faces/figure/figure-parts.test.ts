/*
 * Checks that figure ids are read and written alike, that a faulty id gives null rather than a
 * partly filled figure, and that random figures reach both ends of each value list.
 */
import { expect, test } from 'vitest'
import { formatFigureId, parseFigureId, randomFigure } from './figure-parts'

test('reads a figure id in any letter case and with blanks around it', () => {
  const figure = parseFigureId(' Fig1-Leaf-ROSE-diag-tall-smile-Crown ')
  expect(figure).toEqual({
    shape: 'leaf',
    color: 'rose',
    split: 'diag',
    eyes: 'tall',
    mouth: 'smile',
    accessory: 'crown',
  })
  expect(figure && formatFigureId(figure)).toBe('fig1-leaf-rose-diag-tall-smile-crown')
})

// Rose and leaf are both known values, yet swapped they are refused, because each value is looked
// up only in the list for its place.
test.each([
  ['too few parts', 'fig1-leaf-rose-diag-tall-smile'],
  ['too many parts', 'fig1-leaf-rose-diag-tall-smile-crown-crown'],
  ['an empty part', 'fig1-leaf--diag-tall-smile-crown'],
  ['parts in another order', 'fig1-rose-leaf-diag-tall-smile-crown'],
  ['an unknown colour', 'fig1-leaf-pink-diag-tall-smile-crown'],
  ['a later format', 'fig2-leaf-rose-diag-tall-smile-crown'],
  ['no text', 7],
])('a figure id is refused whole for %s', (_, id) => {
  expect(parseFigureId(id)).toBeNull()
})

// 0 picks the first value of each list and a number just below 1 the last, so these ids change
// when the ends of a list do.
test.each([
  [0, 'fig1-circle-blue-none-dot-none-none'],
  [1 - Number.EPSILON, 'fig1-fan-brown-cap-square-bar-crown'],
])('a random figure spans all values of every part: %d', (number, id) => {
  expect(formatFigureId(randomFigure(() => number))).toBe(id)
})
