import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { answerFetch, TEST_AUTH } from '../http/fetch.stub'
import {
  getMediaDisplayResolver,
  registerMediaAuthProvider,
  resolveMediaUrl,
  resolveSignedInMediaUrl,
} from './media-resolver'
import { forgetAllMediaUrls, isMediaRefUncacheable } from './media-url-cache'

const NOW = Date.parse('2027-01-08T10:00:00Z')
const inSeconds = (seconds: number) => new Date(NOW + seconds * 1000).toISOString()
const url = (n: number) => `https://files.example/${n}`

beforeEach(() => {
  vi.useFakeTimers({ now: NOW, toFake: ['Date'] })
  setHost(createMemoryHost())
  forgetAllMediaUrls()
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  registerMediaAuthProvider(() => null)
})

test('asks again only when the known URL is about to expire', async () => {
  const sent = answerFetch(
    [200, { url: url(1), expiresAt: inSeconds(299) }],
    [200, { url: url(2), expiresAt: inSeconds(301) }],
  )
  expect(await resolveMediaUrl(' orbel://a b ', TEST_AUTH)).toBe(url(1))
  expect(await resolveMediaUrl('orbel://a b', TEST_AUTH)).toBe(url(2))
  expect(await resolveMediaUrl('orbel://a b', TEST_AUTH)).toBe(url(2))
  expect(sent).toHaveLength(2)
  expect(sent[0]!.path).toBe('/api/client/media/resolve?ref=orbel%3A%2F%2Fa+b&format=json')
})

test('keeps nothing that the server forbids to keep, until it allows it again', async () => {
  answerFetch(
    [200, { url: url(1), cacheControl: 'private, max-age = 0' }],
    [200, { url: url(2), cacheable: false }],
    [200, { url: url(3), cacheControl: 'private, max-age=600' }],
  )
  expect(await resolveMediaUrl('orbel://a', TEST_AUTH)).toBe(url(1))
  expect(isMediaRefUncacheable('orbel://a')).toBe(true)
  expect(await resolveMediaUrl('orbel://a', TEST_AUTH)).toBe(url(2))
  expect(await resolveMediaUrl('orbel://a', TEST_AUTH)).toBe(url(3))
  expect(isMediaRefUncacheable('orbel://a')).toBe(false)
  expect(await resolveMediaUrl('orbel://a', TEST_AUTH)).toBe(url(3))
})

test('goes through the phone’s own HTTP where there is one', async () => {
  const request = vi.fn(async () => ({ status: 200, headers: {}, data: { url: url(1) } }))
  setHost(createMemoryHost({ http: { request } }))
  expect(await resolveMediaUrl('orbel://a', TEST_AUTH)).toBe(url(1))
})

test.each([
  [[404, { error: 'No such file' }], 'No such file'],
  [[500], 'Failed to resolve media (500)'],
  [[200, {}], 'Media resolve response missing url'],
] as const)('tells why there is no URL: %j', async (answer, message) => {
  answerFetch([...answer])
  await expect(resolveMediaUrl('orbel://a', TEST_AUTH)).rejects.toThrow(message)
})

test('a fresh URL replaces one that stopped working', async () => {
  registerMediaAuthProvider(() => TEST_AUTH)
  answerFetch([200, { url: url(1) }], [200, { url: url(2) }])
  expect(await resolveSignedInMediaUrl('orbel://a')).toBe(url(1))
  expect(await resolveSignedInMediaUrl('orbel://a', { fresh: true })).toBe(url(2))
})

test('shows an image from its own data, else from the server', async () => {
  const { getDisplayUrl } = getMediaDisplayResolver()
  expect(await getDisplayUrl({ base64: 'AAAA' })).toBe('data:image/jpeg;base64,AAAA')
  expect(await getDisplayUrl({ base64: '', url: url(1) })).toBe(url(1))
  await expect(getDisplayUrl({ base64: '' })).rejects.toThrow('Image has no display source')
  const stored = { base64: 'AAAA', ref: 'orbel://a' }
  await expect(getDisplayUrl(stored)).rejects.toThrow('Sign in required to load cloud images')

  registerMediaAuthProvider(() => TEST_AUTH)
  answerFetch([200, { url: url(2) }])
  expect(await getDisplayUrl(stored)).toBe(url(2))
})
