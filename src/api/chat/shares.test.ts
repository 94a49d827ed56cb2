import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { importShareMessages } from './share-import'
import { canForkShare, fetchShare, isShareUnderReviewError, postShareFork } from './shares'

const WEB_URL = 'https://server/'
const auth = { webUrl: WEB_URL, accessToken: 'token', deviceId: 'phone' }
const fetchMock = vi.fn<typeof fetch>()

beforeEach(() => vi.stubGlobal('fetch', fetchMock))
afterEach(() => vi.unstubAllGlobals())

const serverAnswers = (body: unknown, status = 200) =>
  fetchMock.mockImplementation(async () => new Response(JSON.stringify(body), { status }))

it('reads a share without a sign-in and names an account that has one', async () => {
  serverAnswers({ messages: [] })
  const sentHeaders = () => new Headers(fetchMock.mock.lastCall?.[1]?.headers)
  expect(await fetchShare(WEB_URL, 'a/b')).toEqual({ messages: [] })
  expect(fetchMock.mock.lastCall?.[0]).toBe('https://server/api/shares/a%2Fb')
  expect([...sentHeaders()]).toEqual([])
  await fetchShare(WEB_URL, 'a', auth)
  expect(sentHeaders().get('Authorization')).toBe('Bearer token')
})

it('tells a share under review from other failures', async () => {
  const failureOf = (call: Promise<unknown>) => call.catch((error: unknown) => error)
  serverAnswers({ error: 'Held back', code: 'SHARE_UNDER_REVIEW' }, 403)
  const held = await failureOf(fetchShare(WEB_URL, 'a'))
  expect(held).toMatchObject({ message: '该分享暂不可查看', status: 403 })
  expect(isShareUnderReviewError(held)).toBe(true)
  expect(isShareUnderReviewError(await failureOf(postShareFork(auth, 'a')))).toBe(true)

  serverAnswers({ error: 'Gone' }, 404)
  const gone = await failureOf(fetchShare(WEB_URL, 'a'))
  expect(gone).toMatchObject({ message: 'Gone', status: 404 })
  expect(isShareUnderReviewError(gone)).toBe(false)

  serverAnswers({ sessionId: ' ' })
  await expect(fetchShare(WEB_URL, 'a')).rejects.toThrow('Invalid share payload')
  await expect(postShareFork(auth, 'a')).rejects.toThrow('Fork response missing sessionId')
})

it.each([
  [{ canFork: false, allowFork: true }, false],
  [{ canFork: true, isOwner: true }, true],
  [{ allowFork: true }, true],
  [{ allowFork: true, isOwner: true }, false],
  [{}, false],
])('with %j, may be continued: %s', (rights, expected) => {
  expect(canForkShare({ messages: [], ...rights })).toBe(expected)
})

describe('copying a share', () => {
  it('keeps the order and leaves out images that fail', async () => {
    fetchMock.mockImplementation(async (url, init) => {
      if (String(url).endsWith('/media/resolve')) {
        const { ref } = JSON.parse(String(init?.body))
        return new Response(JSON.stringify({ url: `https://media/${ref}` }))
      }
      return new Response('hi', { status: url === 'https://media/bad' ? 404 : 200 })
    })
    const image = (ref: string) => ({ id: ref, ref, mimeType: 'image/png' })
    const copied = (ref: string) => ({ id: ref, mimeType: 'image/png', base64: 'aGk=' })
    const at = '2026-01-01T00:00:00.000Z'

    const messages = await importShareMessages(WEB_URL, 'a', {
      messages: [
        {
          id: '1',
          role: 'user',
          content: 'Look',
          createdAt: at,
          images: [image('a'), image('bad')],
        },
        { id: '2', role: 'system', content: 'hidden' },
        {
          id: '3',
          role: 'assistant',
          createdAt: at,
          toolExecutions: [
            { id: 't', toolName: 'draw', status: 'pending', durationMs: 0, images: [image('b')] },
            { toolName: 'look', status: 'error', error: 'Blind', durationMs: null },
          ],
        },
      ],
    })
    expect(messages).toEqual([
      { id: '1', role: 'user', content: 'Look', createdAt: at, images: [copied('a')] },
      {
        id: '3',
        role: 'assistant',
        content: '',
        createdAt: at,
        turnOutcome: 'complete',
        toolExecutions: [
          { id: 't', toolName: 'draw', status: 'success', durationMs: 0, images: [copied('b')] },
          { id: 'tool-1', toolName: 'look', status: 'error', error: 'Blind' },
        ],
      },
    ])
  })
})
