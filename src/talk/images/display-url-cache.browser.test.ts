import { expect, test } from 'vitest'
import { readCachedImage, storeCachedImage } from '@/api/media/media-image-cache'
import {
  getCachedDisplayUrl,
  invalidateDisplayUrl,
  setCachedDisplayUrl,
  trimDisplayUrlCache,
} from './display-url-cache'

const stillOpens = (url: string) =>
  fetch(url).then(
    () => true,
    () => false,
  )

const newUrl = () => URL.createObjectURL(new Blob(['x']))

test('the images used last are kept, and the others give back their memory', async () => {
  const urls = Array.from({ length: 33 }, newUrl)
  for (const [index, url] of urls.entries()) {
    setCachedDisplayUrl(`image-${index}`, url)
    getCachedDisplayUrl('image-0')
  }

  expect(getCachedDisplayUrl('image-0')).toBe(urls[0])
  expect(getCachedDisplayUrl('image-1')).toBeNull()
  expect(await stillOpens(urls[1]!)).toBe(false)

  trimDisplayUrlCache(1)
  expect(getCachedDisplayUrl('image-32')).toBeNull()
  expect(await stillOpens(urls[0]!)).toBe(true)
})

test('an image whose memory was given back can be read again from the store', async () => {
  await storeCachedImage('photo', new Blob(['x']), 'image/png')
  const first = (await readCachedImage('photo')) ?? ''
  setCachedDisplayUrl('photo', first)
  trimDisplayUrlCache(0)
  const second = (await readCachedImage('photo')) ?? ''
  expect([await stillOpens(first), await stillOpens(second)]).toEqual([false, true])
})

test('only the URL that failed is forgotten', () => {
  const url = newUrl()
  setCachedDisplayUrl('photo', url)
  invalidateDisplayUrl('photo', 'blob:older')
  expect(getCachedDisplayUrl('photo')).toBe(url)
  invalidateDisplayUrl('photo', url)
  expect(getCachedDisplayUrl('photo')).toBeNull()
})
