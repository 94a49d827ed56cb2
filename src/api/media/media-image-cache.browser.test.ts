import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { warmAvatarCache, warmChatImageCache } from './media-cache-warming'
import {
  clearMediaImageCache,
  getMediaImageCacheStats,
  hasCachedImage,
  readCachedImage,
  storeCachedImage,
} from './media-image-cache'
import { getMediaDisplayResolver } from './media-resolver'
import { markMediaRefUncacheable } from './media-url-cache'

const MB = 1024 * 1024
const picture = (bytes: number) => new Blob([new Uint8Array(bytes)], { type: 'image/png' })

let now = Date.now()

beforeEach(async () => {
  setHost(createMemoryHost())
  // Every look at the clock is a moment later than the last.
  vi.spyOn(Date, 'now').mockImplementation(() => ++now)
  await clearMediaImageCache()
})

afterEach(() => vi.restoreAllMocks())

test('the 65th picture takes the place of the one not seen for longest', async () => {
  for (let i = 0; i < 64; i++) await storeCachedImage(`ref-${i}`, picture(10), 'image/png')
  await storeCachedImage('ref-1', picture(20), 'image/png')
  expect(await getMediaImageCacheStats()).toEqual({ count: 64, totalBytes: 650 })

  await readCachedImage('ref-0')
  await storeCachedImage('new', picture(10), 'image/png')
  expect(await hasCachedImage('ref-0')).toBe(true)
  expect(await hasCachedImage('ref-2')).toBe(false)
  expect(await getMediaImageCacheStats()).toMatchObject({ count: 64 })
})

test('makes room for large pictures, even for one that is too large by itself', async () => {
  await Promise.all(['a', 'b', 'c'].map((ref) => storeCachedImage(ref, picture(20 * MB), '')))
  expect(await getMediaImageCacheStats()).toEqual({ count: 2, totalBytes: 40 * MB })
  await storeCachedImage('huge', picture(49 * MB), '')
  expect(await getMediaImageCacheStats()).toEqual({ count: 1, totalBytes: 49 * MB })
})

test('a picture that was shown once shows again without the network', async () => {
  const download = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => {
    return new Response(picture(10), { headers: { 'Cache-Control': 'private, max-age=600' } })
  })
  const image = { ref: 'orbel://a', mimeType: 'image/png' }
  const shownUrl = 'https://files.example/a'
  await Promise.all([warmChatImageCache(image, shownUrl), warmChatImageCache(image, shownUrl)])
  await warmChatImageCache(image, shownUrl)
  expect(download).toHaveBeenCalledTimes(1)
  download.mockRestore()

  const url = await getMediaDisplayResolver().getDisplayUrl(image)
  expect(url).toMatch(/^blob:/)
  expect((await (await fetch(url)).blob()).size).toBe(10)

  const drawnAnew = getMediaDisplayResolver().getDisplayUrl({ ...image, revision: '2' })
  await expect(drawnAnew).rejects.toThrow('Sign in required')

  // Offline nobody says which revision is the one wanted.
  await storeCachedImage('orbel://b@1', picture(10), 'image/png')
  await storeCachedImage('orbel://b@2', picture(20), 'image/png')
  const newest = await getMediaDisplayResolver().getDisplayUrl({ ref: 'orbel://b' })
  expect((await (await fetch(newest)).blob()).size).toBe(20)
})

test('keeps no copy of what is local, forbidden or broken', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const fetch = vi.spyOn(globalThis, 'fetch')
  markMediaRefUncacheable('orbel://secret')
  await warmChatImageCache({ ref: 'orbel://secret' }, 'https://files.example/a')
  await warmChatImageCache({ base64: 'AAAA' }, 'https://files.example/a')
  await warmAvatarCache('key', 'blob:https://orbel.example/1')
  expect(fetch).not.toHaveBeenCalled()

  fetch.mockResolvedValueOnce(new Response('', { headers: { 'Cache-Control': 'no-store' } }))
  await warmAvatarCache('key', 'https://files.example/a')
  fetch.mockResolvedValueOnce(new Response('', { status: 403 }))
  await warmAvatarCache('key', 'https://files.example/a')
  expect(warn).toHaveBeenCalledOnce()
  expect(await getMediaImageCacheStats()).toEqual({ count: 0, totalBytes: 0 })
})

test('downloads through the phone’s own HTTP where there is one', async () => {
  const headers = { 'content-type': 'image/webp' }
  const data = new TextEncoder().encode('picture')
  const request = vi.fn(async () => ({ status: 200, headers, data }))
  setHost(createMemoryHost({ http: { request } }))
  await warmAvatarCache('key', 'https://files.example/a')
  const url = await readCachedImage('key')
  const kept = await (await fetch(url!)).blob()
  expect([kept.type, await kept.text()]).toEqual(['image/webp', 'picture'])
})
