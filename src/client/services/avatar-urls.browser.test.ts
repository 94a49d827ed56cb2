import { expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '@/api/http/fetch.stub'
import { createEmptyAvatarState } from '@/api/media/avatar-state'
import { clearMediaImageCache } from '@/api/media/media-image-cache'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { avatarUrlMembers } from './avatar-urls'

test('an avatar is asked for once, and shown from its stored copy from then on', async () => {
  setHost(createMemoryHost())
  await clearMediaImageCache()
  const url = 'https://files.example/ada.png'
  const sent = answerFetch([200, { url }], [200, 'picture'])
  const { resolveAvatarUrl } = avatarUrlMembers({ auth: () => TEST_AUTH })
  const avatar = { ...createEmptyAvatarState(), ref: 'orbel://ada' }

  const askedTogether = [resolveAvatarUrl(avatar), resolveAvatarUrl(avatar)]
  expect(await Promise.all(askedTogether)).toEqual([url, url])
  await expect.poll(() => resolveAvatarUrl(avatar)).toMatch(/^blob:/)
  expect(sent.map(({ path }) => path)).toEqual([
    '/api/client/media/resolve?ref=orbel%3A%2F%2Fada&format=json',
    '/ada.png',
  ])
  vi.unstubAllGlobals()
})
