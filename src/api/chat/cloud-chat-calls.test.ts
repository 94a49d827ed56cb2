import { afterEach, describe, expect, it, vi } from 'vitest'
import { answerFetch, TEST_AUTH as auth } from '../http/fetch.stub'
import { CloudChatApiError } from './cloud-chat-records'
import * as sessions from './cloud-sessions'
import * as turns from './cloud-turns'

afterEach(() => vi.unstubAllGlobals())

async function failureOf(call: Promise<unknown>): Promise<CloudChatApiError> {
  const error = await call.then(
    () => null,
    (reason: unknown) => reason,
  )
  expect(error).toBeInstanceOf(CloudChatApiError)
  return error as CloudChatApiError
}

it('asks for a window of the transcript', async () => {
  const detail = { id: 's', messages: [] }
  const sent = answerFetch([200, detail], [200, detail])
  await sessions.getCloudSession(auth, 'a/b', { limit: 50 })
  await sessions.getCloudSession(auth, 's', { limit: 0 })
  expect(sent.map(({ path }) => path)).toEqual([
    '/api/chat/sessions/a%2Fb?window=tail&limit=50',
    '/api/chat/sessions/s?window=tail',
  ])
})

it('sends only what was given', async () => {
  const sent = answerFetch([200, { turnId: 't' }], [200, {}], [200, {}])
  await turns.submitCloudTurn(auth, 's', 'hello', {
    quoteMessageId: ' q ',
    reasoningEffort: '  ',
    images: [{ mimeType: 'image/png', base64: '', ref: 'r', caption: '' }],
  })
  await turns.postSubagentJobResume(auth, 's', 'j', ' ')
  await turns.postSubagentJobResume(auth, 's', 'j', ' go on ')
  const images = [{ mimeType: 'image/png', base64: '', ref: 'r' }]
  expect(sent.map(({ body }) => body)).toEqual([
    { content: 'hello', modelId: 'auto', quoteMessageId: 'q', images },
    {},
    { note: ' go on ' },
  ])
})

it("carries the server's text, status, code and image limit in a failure", async () => {
  answerFetch(
    [400, { error: 'Too many images', code: 'TOO_MANY_IMAGES', maxImages: 4 }],
    [429, { error: 'Busy', code: 'TURN_CONCURRENT_LIMIT' }],
    [500, {}],
  )
  expect(await failureOf(turns.submitCloudTurn(auth, 's', 'hello'))).toMatchObject({
    message: 'Too many images',
    status: 400,
    code: 'TOO_MANY_IMAGES',
    maxImages: 4,
  })
  const busy = await failureOf(turns.submitCloudTurn(auth, 's', 'hello'))
  expect(turns.isTurnConcurrentLimitError(busy)).toBe(true)
  expect(turns.isUseFreeChatInsertError(busy)).toBe(false)
  expect(await failureOf(sessions.deleteCloudSession(auth, 's'))).toMatchObject({
    message: 'HTTP 500',
    status: 500,
    code: undefined,
  })
})

describe('an answer of the wrong shape is a failure', () => {
  const range = { sinceRevision: 3, fromOrdinal: 7 }
  const changes = { revision: 4, session: { id: 's' } }
  const cases: [string, object, () => Promise<unknown>][] = [
    ['cloud session list', {}, () => sessions.listCloudSessions(auth)],
    ['cloud session', { id: ' ', messages: [] }, () => sessions.getCloudSession(auth, 's')],
    ['cloud session', { id: 's' }, () => sessions.getCloudSession(auth, 's')],
    ['cloud session status', { revision: '4' }, () => sessions.getCloudSessionStatus(auth, 's')],
    [
      'cloud session changes',
      { ...changes, upserts: [] },
      () => sessions.getCloudSessionChanges(auth, 's', range),
    ],
    [
      'cloud session changes',
      { ...changes, reset: true, messages: [] },
      () => sessions.getCloudSessionChanges(auth, 's', range),
    ],
    ['cloud messages page', { messages: [] }, () => sessions.getCloudMessagesPage(auth, 's', 9)],
    ['cloud artifacts', {}, () => sessions.listCloudArtifacts(auth, 's')],
    ['new cloud session', { id: 7 }, () => sessions.createCloudSession(auth)],
    ['cloud turn', { turnId: null }, () => turns.submitCloudTurn(auth, 's', 'hi')],
    [
      'pack comments',
      { artifact: { path: 7 } },
      () => sessions.postPackComments(auth, 's', 'p', []),
    ],
    ['cloud session read', [], () => sessions.postSessionRead(auth, 's')],
    ['cloud session patch', {}, () => sessions.patchCloudSession(auth, 's', {})],
    ['free-chat insert', {}, () => turns.postFreeChatInsert(auth, 's', 'hi')],
    [
      'free-chat interrupt',
      { interrupt: null },
      () => turns.postFreeChatInterrupt(auth, 's', 'hi'),
    ],
  ]
  it.each(cases)('%s %j', async (what, answer, call) => {
    answerFetch([200, answer])
    expect(await failureOf(call())).toMatchObject({
      message: `Network error: invalid ${what} payload.`,
      status: 0,
    })
  })
})

it('accepts an answer that leaves out what the caller can do without', async () => {
  answerFetch(
    [200, { id: 's', removedMessageCount: 2 }],
    [200, { reactions: [null] }],
    [200, { artifacts: [] }],
  )
  expect(await sessions.postSessionRewind(auth, 's', 'm')).toEqual({
    removedMessageCount: 2,
    detail: null,
  })
  expect(await turns.postMessageReaction(auth, 's', 'm', '👍', true)).toEqual([])
  expect(await sessions.listCloudArtifacts(auth, 's')).toEqual({
    enabled: false,
    artifacts: [],
    snapshots: [],
  })
})
