import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '../http/fetch.stub'
import { fetchOwnAvatar, postOwnAvatar } from './own-avatar'

afterEach(() => vi.unstubAllGlobals())

test('sends pictures up to the limit and refuses larger ones itself', async () => {
  const sent = answerFetch([200, { status: 'pending', generation: 1 }])
  const bytes = new Uint8Array(2 * 1024 * 1024)
  const result = await postOwnAvatar(TEST_AUTH, { bytes, mimeType: 'image/jpg' })
  expect(result).toMatchObject({ ok: true, avatar: { status: 'pending', generation: 1 } })

  const [request] = sent
  expect(request).toMatchObject({ method: 'POST', path: '/api/client/avatar' })
  expect(request!.headers.has('Content-Type')).toBe(false)
  const file = (request!.body as FormData).get('file') as File
  expect([file.name, file.type, file.size]).toEqual(['avatar.jpg', 'image/jpeg', bytes.length])

  const tooLarge = await postOwnAvatar(TEST_AUTH, { bytes: new Uint8Array(bytes.length + 1) })
  expect(tooLarge).toMatchObject({ ok: false, status: 400, code: 'FILE_TOO_LARGE' })
  expect(sent).toHaveLength(1)
})

test.each([
  [[400, { error: 'Not a picture', code: 'INVALID_MIME' }], 400, 'Not a picture'],
  [[502, '<html>'], 502, 'Failed to load avatar (502)'],
  [[200, { status: 'odd' }], 200, 'Invalid avatar response'],
  [[200, '<html>'], 0, 'Network error: non-JSON response (possible captive portal or proxy).'],
  [new Error('Connection refused'), 0, 'Connection refused'],
] as const)('tells why there is no avatar: %j', async (answer, status, error) => {
  answerFetch(answer instanceof Error ? answer : [...answer])
  expect(await fetchOwnAvatar(TEST_AUTH)).toMatchObject({ ok: false, status, error })
})
