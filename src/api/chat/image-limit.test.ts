import { expect, test } from 'vitest'
import { parseTooManyImagesError, resolveChatMaxImages, splitImagesByLimit } from './image-limit'

test.each([
  [6, 6],
  [20, 20],
  [0, 4],
  [21, 4],
  [2.5, 4],
  ['6', 4],
])('a setting of %j allows %i images', (chatMaxImages, expected) => {
  expect(resolveChatMaxImages({ chatMaxImages })).toBe(expected)
})

test('drops the images that no longer fit', () => {
  expect(splitImagesByLimit(['a', 'b', 'c'], 2, 4)).toEqual({ accepted: ['a', 'b'], dropped: 1 })
  expect(splitImagesByLimit(['a', 'b', 'c'], 5, 4)).toEqual({ accepted: [], dropped: 3 })
})

test.each([
  [{ code: 'TOO_MANY_IMAGES', maxImages: 3 }, { maxImages: 3 }],
  [{ code: 'TOO_MANY_IMAGES', maxImages: '3' }, { maxImages: null }],
  [new Error('Send At Most 5 images per message.'), { maxImages: 5 }],
  [new Error('at most 25 images per turn'), { maxImages: null }],
  [new Error('There are too many images in this message.'), { maxImages: null }],
  [new Error('Out of credits'), null],
  ['TOO_MANY_IMAGES', null],
])('%s is a refusal: %j', (error, expected) => {
  expect(parseTooManyImagesError(error)).toEqual(expected)
})
