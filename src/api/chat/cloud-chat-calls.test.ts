import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { CloudAuth } from '../http/client-headers'
import { CloudChatApiError } from './cloud-chat-records'
import * as sessions from './cloud-sessions'
import * as turns from './cloud-turns'

const auth: CloudAuth = { webUrl: 'https://server/', accessToken: 'token', deviceId: 'phone' }
const fetchMock = vi.fn<typeof fetch>()

beforeEach(() => vi.stubGlobal('fetch', fetchMock))
afterEach(() => {
  vi.unstubAllGlobals()
  fetchMock.mockReset()
})

function serverAnswers(body: unknown, status = 200) {
  fetchMock.mockImplementation(async () => new Response(JSON.stringify(body), { status }))
}

function lastRequest() {
  const [url, init] = fetchMock.mock.lastCall ?? []
  return { url: String(url), method: init?.method, body: JSON.parse(String(init?.body ?? 'null')) }
}

async function failureOf(call: Promise<unknown>): Promise<CloudChatApiError> {
  const error = await call.then(
    () => null,
    (reason: unknown) => reason,
  )
  expect(error).toBeInstanceOf(CloudChatApiError)
  return error as CloudChatApiError
}

it('asks for a window of the transcript', async () => {
  serverAnswers({ id: 's', messages: [] })
  await sessions.getCloudSession(auth, 'a/b', { limit: 50 })
  expect(lastRequest().url).toBe('https://server/api/chat/sessions/a%2Fb?window=tail&limit=50')
  await sessions.getCloudSession(auth, 's', { limit: 0 })
  expect(lastRequest().url).toBe('https://server/api/chat/sessions/s?window=tail')
})

it('sends of a turn only what was given', async () => {
  serverAnswers({ turnId: 't' })
  await turns.submitCloudTurn(auth, 's', 'hello', {
    quoteMessageId: ' q ',
    reasoningEffort: '  ',
    images: [{ mimeType: 'image/png', base64: '', ref: 'r', caption: '' }],
  })
  expect(lastRequest()).toEqual({
    url: 'https://server/api/chat/sessions/s/turns',
    method: 'POST',
    body: {
      content: 'hello',
      modelId: 'auto',
      quoteMessageId: 'q',
      images: [{ mimeType: 'image/png', base64: '', ref: 'r' }],
    },
  })
  await turns.postSubagentJobResume(auth, 's', 'j', ' ')
  expect(lastRequest().body).toEqual({})
  await turns.postSubagentJobResume(auth, 's', 'j', ' go on ')
  expect(lastRequest().body).toEqual({ note: ' go on ' })
})

it("carries the server's text, status, code and image limit in a failure", async () => {
  serverAnswers({ error: 'Too many images', code: 'TOO_MANY_IMAGES', maxImages: 4 }, 400)
  expect(await failureOf(turns.submitCloudTurn(auth, 's', 'hello'))).toMatchObject({
    message: 'Too many images',
    status: 400,
    code: 'TOO_MANY_IMAGES',
    maxImages: 4,
  })

  serverAnswers({ error: 'Busy', code: 'TURN_CONCURRENT_LIMIT' }, 429)
  const busy = await failureOf(turns.submitCloudTurn(auth, 's', 'hello'))
  expect(turns.isTurnConcurrentLimitError(busy)).toBe(true)
  expect(turns.isUseFreeChatInsertError(busy)).toBe(false)

  serverAnswers({}, 500)
  expect(await failureOf(sessions.deleteCloudSession(auth, 's'))).toMatchObject({
    message: 'HTTP 500',
    status: 500,
    code: undefined,
  })
})

describe('an answer of the wrong shape is a failure', () => {
  const range = { sinceRevision: 3, fromOrdinal: 7 }
  const changes = { revision: 4, session: { id: 's' } }
  const cases: [string, unknown, () => Promise<unknown>][] = [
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
    ['pack comments', {}, () => sessions.postPackComments(auth, 's', 'p', [])],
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
    serverAnswers(answer)
    expect(await failureOf(call())).toMatchObject({
      message: `Network error: invalid ${what} payload.`,
      status: 0,
    })
  })
})

it('accepts an answer that leaves out what the caller can do without', async () => {
  serverAnswers({ id: 's', removedMessageCount: 2 })
  expect(await sessions.postSessionRewind(auth, 's', 'm')).toEqual({
    removedMessageCount: 2,
    detail: null,
  })
  expect(await turns.postMessageReaction(auth, 's', 'm', '👍', true)).toEqual([])
  serverAnswers({ artifacts: [] })
  expect(await sessions.listCloudArtifacts(auth, 's')).toEqual({
    enabled: false,
    artifacts: [],
    snapshots: [],
  })
})
