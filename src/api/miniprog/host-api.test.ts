import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { answerFetch, TEST_AUTH } from '../http/fetch.stub'
import { MiniprogHostApi } from './host-api'
import { miniprogImportQuery } from './requests'

const onAuthFailure = vi.fn()
const api = new MiniprogHostApi(() => TEST_AUTH, onAuthFailure)

beforeEach(() => setHost(createMemoryHost()))
afterEach(() => {
  vi.unstubAllGlobals()
  onAuthFailure.mockClear()
})

it.each([
  ['PATCH', '/api/client/miniapp/apps'],
  ['GET', '/api/client/miniapp'],
  ['GET', '/api/client/secrets'],
  ['GET', '/api/client/miniapp/../secrets'],
  ['GET', '/api/client/miniapp/.%2E/secrets'],
  ['GET', '/api/client/miniapp/.\t./secrets'],
  ['GET', '/api/client/miniapp/\\..\\secrets'],
  ['GET', '/api/client/miniapp/a#b'],
  ['POST', '/api/chat/sessions/s1/interactions/i1?x=1'],
])('sends no %s to %j', async (method, path) => {
  const sent = answerFetch()
  expect(await api.request({ method, path })).toEqual({
    ok: false,
    status: 400,
    code: 'INVALID_ARGUMENT',
    error: 'Unsupported mini program request.',
  })
  expect(sent).toEqual([])
})

test('requests carry the account, and a body unless they only ask', async () => {
  const sent = answerFetch([200, ''], [200, { answered: true }])
  const body = { a: 1 }
  expect(await api.request({ method: 'get', path: '/api/client/miniprog/x?q=1', body })).toEqual({
    ok: true,
    data: {},
  })
  const path = '/api/chat/sessions/s1/interactions/i1'
  expect(await api.request({ method: 'post', path, body })).toEqual({
    ok: true,
    data: { answered: true },
  })
  expect(sent.map((request) => [request.method, request.body])).toEqual([
    ['GET', undefined],
    ['POST', body],
  ])
  expect(sent[0]?.headers.get('Authorization')).toBe('Bearer token-1')
  expect(sent[0]?.headers.has('Content-Type')).toBe(false)
})

test('access to a folder whose name ends in dots can be taken back', async () => {
  const sent = answerFetch([200, { grants: [] }])
  const path = '/api/client/miniapp/apps/units/grants?path=Later...'
  expect(await api.request({ method: 'DELETE', path })).toMatchObject({ ok: true })
  expect(sent[0]?.path).toMatch(/path=Later\.\.\.$/)
})

test('every failure is an answer, and an ended sign-in is reported', async () => {
  const request = { method: 'GET', path: '/api/client/miniapp/apps' }
  const detail = { field: 'name' }
  answerFetch(
    [403, { code: 'AUTH_EXPIRED', error: 'Sign in again' }],
    [409, { code: 'CONFLICT', detail }],
    new TypeError('Failed to fetch'),
  )
  expect(await api.request(request)).toMatchObject({ status: 403, code: 'AUTH_EXPIRED' })
  expect(onAuthFailure).toHaveBeenCalledWith({ code: 'AUTH_EXPIRED', message: 'Sign in again' })
  expect(await api.request(request)).toMatchObject({ error: 'HTTP 409', code: 'CONFLICT', detail })
  expect(await api.request(request)).toMatchObject({ status: 0, error: 'Failed to fetch' })
  expect(onAuthFailure).toHaveBeenCalledTimes(1)
  const signedOut = new MiniprogHostApi(() => null, onAuthFailure)
  expect(await signedOut.request(request)).toMatchObject({ status: 401, code: 'AUTH_MISSING' })
})

test("a strange network's sign-in page is no answer", async () => {
  answerFetch([200, '<html>Welcome to the hotel</html>'], [200, '"yes"'])
  const failure = { ok: false, status: 0, code: 'NETWORK_ERROR' }
  const request = { method: 'DELETE', path: '/api/client/miniapp/apps/units' }
  expect(await api.request(request)).toMatchObject(failure)
  expect(await api.request(request)).toMatchObject(failure)
})

test('a phone reads JSON itself and gives everything else as bytes', async () => {
  const request = vi.fn()
  setHost(createMemoryHost({ http: { request } }))
  const json = { status: 200, headers: { 'content-type': 'application/json' }, data: { a: 1 } }
  request.mockResolvedValueOnce(json)
  const asked = api.request({
    method: 'PUT',
    path: '/api/client/miniapp/x',
    body: { b: undefined },
  })
  expect(await asked).toEqual({ ok: true, data: { a: 1 } })
  expect(request.mock.calls[0]?.[0].data).toStrictEqual({})
  const tile = { status: 200, headers: { 'CONTENT-TYPE': 'image/gif' }, data: new Uint8Array([97]) }
  request.mockResolvedValueOnce(tile)
  expect(await api.mapTile(0, 0, 0)).toEqual({ ok: true, data: 'data:image/gif;base64,YQ==' })
})

test('map tiles come as data URLs', async () => {
  const answer = (type: string | null, body = 'ab') => {
    const headers = type === null ? undefined : { 'Content-Type': type }
    vi.stubGlobal('fetch', async () => new Response(new TextEncoder().encode(body), { headers }))
  }
  answer('image/webp; q=1')
  expect(await api.mapTile(24, 2 ** 24 - 1, 0)).toEqual({
    ok: true,
    data: 'data:image/webp;base64,YWI=',
  })
  answer(null)
  expect(await api.mapTile(0, 0, 0)).toEqual({ ok: true, data: 'data:image/png;base64,YWI=' })
  answer('text/html')
  expect(await api.mapTile(0, 0, 0)).toMatchObject({ status: 502, code: 'MAP_TILE_FAILED' })
  for (const [z, x, y] of [
    [25, 0, 0],
    [3, 8, 0],
    [3, 0, 0.5],
    [3, -1, 0],
  ] as const) {
    expect(await api.mapTile(z, x, y)).toMatchObject({ status: 400 })
  }
})

test.each([
  [{ as: ' ', acceptRisk: true }, ''],
  [{ as: 'a', upgrade: ' b ', acceptRisk: true }, '?as=a&upgrade=b&acceptRisk=1'],
])('the query for importing with %j', (options, query) => {
  expect(miniprogImportQuery(options)).toBe(query)
})

test('a task has its chat on the web', () => {
  expect(api.taskChatUrl('task_1')).toBe('https://orbel.example/dashboard?session=task_1')
  expect(() => api.taskChatUrl('a/b')).toThrow('Invalid session id.')
  expect(() => api.taskChatUrl('a'.repeat(81))).toThrow('Invalid session id.')
})
