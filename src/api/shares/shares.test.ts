import { afterEach, expect, it, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '../http/fetch.stub'
import { importShareMessages } from './share-import'
import { canForkShare, fetchShare, isShareUnderReviewError, postShareFork } from './shares'

const WEB_URL = TEST_AUTH.webUrl
afterEach(() => vi.unstubAllGlobals())

it('reads a share without a sign-in and names an account that has one', async () => {
  const sent = answerFetch([200, { messages: [] }], [200, { messages: [] }])
  expect(await fetchShare(WEB_URL, 'a/b')).toEqual({ messages: [] })
  await fetchShare(WEB_URL, 'a', TEST_AUTH)
  expect(sent.map(({ path }) => path)).toEqual(['/api/shares/a%2Fb', '/api/shares/a'])
  expect([...(sent[0]?.headers ?? [])]).toEqual([])
  expect(sent[1]?.headers.get('Authorization')).toBe('Bearer token-1')
})

it('tells a share under review from other failures', async () => {
  const heldBack = { error: 'Held back', code: 'SHARE_UNDER_REVIEW' }
  answerFetch([403, heldBack], [403, heldBack], [404, { error: 'Gone' }])
  const failureOf = (call: Promise<unknown>) => call.catch((error: unknown) => error)
  const held = await failureOf(fetchShare(WEB_URL, 'a'))
  expect(held).toMatchObject({ message: '该分享暂不可查看', status: 403 })
  expect(isShareUnderReviewError(held)).toBe(true)
  expect(isShareUnderReviewError(await failureOf(postShareFork(TEST_AUTH, 'a')))).toBe(true)

  const gone = await failureOf(fetchShare(WEB_URL, 'a'))
  expect(gone).toMatchObject({ message: 'Gone', status: 404 })
  expect(isShareUnderReviewError(gone)).toBe(false)
})

it('refuses answers of the wrong shape', async () => {
  answerFetch([200, {}], [200, { sessionId: ' ' }])
  await expect(fetchShare(WEB_URL, 'a')).rejects.toThrow('Invalid share payload')
  await expect(postShareFork(TEST_AUTH, 'a')).rejects.toThrow('Fork response missing sessionId')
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

it('copies a share in its order and leaves out images that fail', async () => {
  const media = { url: 'https://media.example/image' }
  const image = (ref: string) => ({ id: ref, ref, mimeType: 'image/png' })
  const copied = (ref: string) => ({ id: ref, mimeType: 'image/png', base64: 'aGk=' })
  const createdAt = '2026-01-01T00:00:00.000Z'

  const share = {
    messages: [
      { id: '1', role: 'user', content: 'Look', createdAt, images: [image('a'), image('bad')] },
      { id: '2', role: 'system', content: 'hidden' },
      {
        id: '3',
        role: 'assistant',
        createdAt,
        toolExecutions: [
          { id: 't', toolName: 'draw', status: 'pending', durationMs: 0, images: [image('b')] },
          { toolName: 'look', status: 'error', error: 'Blind', durationMs: null, images: null },
        ],
      },
    ],
  }
  answerFetch(
    [200, share],
    [200, media],
    [200, 'hi'],
    [200, media],
    [404],
    [200, media],
    [200, 'hi'],
  )
  const messages = await importShareMessages(WEB_URL, 'a', await fetchShare(WEB_URL, 'a'))
  expect(messages).toEqual([
    { id: '1', role: 'user', content: 'Look', createdAt, images: [copied('a')] },
    {
      id: '3',
      role: 'assistant',
      content: '',
      createdAt,
      turnOutcome: 'complete',
      toolExecutions: [
        { id: 't', toolName: 'draw', status: 'success', durationMs: 0, images: [copied('b')] },
        { id: 'tool-1', toolName: 'look', status: 'error', error: 'Blind' },
      ],
    },
  ])
})
