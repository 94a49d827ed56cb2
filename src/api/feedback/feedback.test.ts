import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '../http/fetch.stub'
import {
  fetchFeedbackFeed,
  fetchFeedbackIssue,
  postFeedbackIssue,
  postFeedbackReply,
  removeFeedbackIssue,
} from './feedback'
import { normalizeFeedbackLimits } from './feedback-records'

afterEach(() => vi.unstubAllGlobals())

const ISSUE = { id: 'i1', title: 'Typo', body: 'On the first page', type: 'bug' }

test('the feed can be read without an account and skips what it cannot show', async () => {
  const images = [{ id: 'p1', url: '/1', sortOrder: 5 }, { id: 'p2', url: '/2' }, { id: 'p3' }]
  const sent = answerFetch([
    200,
    {
      items: [
        { ...ISSUE, images },
        { ...ISSUE, type: 'praise' },
      ],
    },
  ])
  const feed = await fetchFeedbackFeed({ webUrl: 'https://orbel.example', deviceId: 'd1' })
  expect(sent[0]!.headers.has('Authorization')).toBe(false)
  expect(feed).toMatchObject({ success: true, enabled: true })
  expect(feed.items).toHaveLength(1)
  expect(feed.items[0]!.images.map((image) => image.sortOrder)).toEqual([5, 1])
})

test('a failed feed does not pass for an empty one', async () => {
  answerFetch([500])
  expect(await fetchFeedbackFeed(TEST_AUTH)).toMatchObject({ success: false, items: [] })
})

test('limits that make no sense keep their usual values', () => {
  expect(normalizeFeedbackLimits({ issueMaxImages: 0, imageMaxEdge: 800.5 })).toEqual({
    issueMaxImages: 3,
    replyMaxImages: 1,
    feedLimit: 10,
    imageMaxEdge: 800,
    imageMaxBytes: 2097152,
  })
})

test('writes, answers and removes an issue', async () => {
  const sent = answerFetch([200, { issue: ISSUE }], [200, { reply: { id: 'r1' } }], [204, null])
  const created = await postFeedbackIssue(TEST_AUTH, { title: 'Typo' })
  expect(created).toMatchObject({ ok: true, issue: { ...ISSUE, status: 'open' } })
  const reply = await postFeedbackReply(TEST_AUTH, 'i/1', { body: 'Thanks' })
  expect(reply).toEqual({ ok: true, reply: { id: 'r1' } })
  expect(await removeFeedbackIssue(TEST_AUTH, 'i/1')).toEqual({ ok: true })
  expect(sent.map(({ method, path }) => `${method} ${path}`)).toEqual([
    'POST /api/feedback',
    'POST /api/feedback/i%2F1/replies',
    'DELETE /api/feedback/i%2F1',
  ])
})

test.each([
  [[404, { code: 'GONE' }], { error: 'Issue not found.', code: 'GONE', status: 404 }],
  [[403, { error: 'Hidden' }], { error: 'Hidden', status: 403 }],
  [[200, { issue: { id: 'i1' } }], { error: 'Invalid issue payload.', status: 200 }],
] as const)('tells why an issue cannot be shown: %j', async (answer, error) => {
  answerFetch([...answer])
  expect(await fetchFeedbackIssue(TEST_AUTH, 'i1')).toEqual({ ok: false, error })
})
