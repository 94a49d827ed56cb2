import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import {
  afterAll,
  afterEach,
  beforeAll,
  beforeEach,
  describe,
  expect,
  it,
  onTestFinished,
  vi,
} from 'vitest'
import { type Host, setHost } from '@/platform/host'
import { stubNativeHttp } from '@/platform/native-http.stub'
import { describeFetchError } from './fetch-errors'
import { nativeFetch } from './native-http'
import { fetchAnswer, request } from './request'

const NOT_JSON = 'Network error: non-JSON response (possible captive portal or proxy).'
const INVALID_JSON = 'Network error: invalid JSON payload.'
const PAGE = '<html><body>Please sign in to the hotel network</body></html>'

let answer: (request: IncomingMessage, response: ServerResponse) => void
const server = createServer((request, response) => answer(request, response))
let url = ''

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/api/thing`
})
afterAll(() => {
  server.closeAllConnections()
  server.close()
})

function actAs(form: 'browser' | 'phone') {
  setHost({ http: form === 'phone' ? stubNativeHttp : null } as Host)
}

const success = (data: unknown) => ({ status: 200, ok: true, data, authFailure: null })
const failure = (status: number, error: string, data: unknown = null) => ({
  status,
  ok: false,
  data,
  error,
  authFailure: null,
})
const signedOut = (code: string) => {
  const data = { error: 'Sign in again', code }
  return { ...failure(401, 'Sign in again', data), authFailure: { code, message: 'Sign in again' } }
}

const AUTH_CODES = [
  'AUTH_MISSING',
  'AUTH_INVALID',
  'AUTH_EXPIRED',
  'AUTH_INACTIVE',
  'CLIENT_VERSION_BLOCKED',
]

/**
 * What one answer of the server means in each form. `emptyOk` is for the requests that accept an
 * empty success.
 */
const ANSWERS: {
  name: string
  status: number
  type?: string
  body: string
  browser: object
  phone?: object
  emptyOk?: object
}[] = [
  { name: 'a record', status: 200, body: '{"id":"a"}', browser: success({ id: 'a' }) },
  { name: 'a list', status: 200, body: '[1]', browser: success([1]) },
  {
    name: 'an empty success',
    status: 200,
    body: '',
    browser: failure(0, NOT_JSON),
    phone: failure(0, INVALID_JSON),
    emptyOk: success(null),
  },
  {
    name: 'a bare number',
    status: 200,
    body: '7',
    browser: failure(0, NOT_JSON),
    phone: failure(0, INVALID_JSON),
    emptyOk: failure(0, NOT_JSON),
  },
  {
    name: 'a captive portal',
    status: 200,
    type: 'text/html',
    body: PAGE,
    browser: failure(0, NOT_JSON),
  },
  {
    name: "a gateway's page",
    status: 502,
    type: 'text/html',
    body: PAGE,
    browser: failure(502, 'HTTP 502'),
    phone: failure(0, NOT_JSON),
    emptyOk: failure(502, 'HTTP 502'),
  },
  {
    name: 'a failure without text',
    status: 500,
    body: '[]',
    browser: failure(500, 'HTTP 500', []),
  },
  {
    name: 'a failure with an empty error and a message',
    status: 400,
    body: '{"error":"","message":"Too long"}',
    browser: failure(400, 'Too long', { error: '', message: 'Too long' }),
  },
  {
    name: 'a refusal that is not about the sign-in',
    status: 403,
    body: '{"error":"No","code":"FORBIDDEN"}',
    browser: failure(403, 'No', { error: 'No', code: 'FORBIDDEN' }),
  },
  {
    name: 'a success that mentions an auth code',
    status: 200,
    body: '{"code":"AUTH_EXPIRED"}',
    browser: success({ code: 'AUTH_EXPIRED' }),
  },
  ...AUTH_CODES.map((code) => ({
    name: code,
    status: 401,
    body: JSON.stringify({ error: 'Sign in again', code }),
    browser: signedOut(code),
  })),
]

describe.each(['browser', 'phone'] as const)('in the form of the %s', (form) => {
  beforeEach(() => actAs(form))

  it.each(ANSWERS)('reads $name', async ({ status, type, body, ...expected }) => {
    answer = (_, response) =>
      response.writeHead(status, { 'content-type': type ?? 'application/json' }).end(body)

    const forCore = (form === 'phone' && expected.phone) || expected.browser
    expect(await request({ url })).toEqual(forCore)
    expect(await request({ method: 'POST', url, body: {} })).toEqual(forCore)

    const forOthers = expected.emptyOk ?? expected.browser
    expect(await request({ url, mayBeEmpty: true })).toEqual(forOthers)
    expect(await request({ method: 'POST', url, byPage: true })).toEqual(forOthers)
    expect(await request({ method: 'DELETE', url })).toEqual(forOthers)
  })

  it('sends the method, the headers and the JSON body', async () => {
    answer = async (request, response) => {
      const chunks = await request.toArray()
      const { authorization, 'content-type': contentType } = request.headers
      const seen = [request.method, authorization, contentType, Buffer.concat(chunks).toString()]
      response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(seen))
    }
    const headers = { Authorization: 'Bearer t' }
    const json = 'application/json'
    const body = { text: '你好' }
    const sent = JSON.stringify(body)
    for (const method of ['POST', 'PATCH'] as const) {
      expect(await request({ method, url, headers, body })).toMatchObject({
        data: [method, 'Bearer t', json, sent],
      })
    }
    expect(
      await request({ method: 'PUT', url, headers: { 'Content-Type': json }, body }),
    ).toMatchObject({ data: ['PUT', null, json, sent] })
    const fetched = await nativeFetch(url, { method: 'POST', headers, body: sent })
    expect(fetched.headers.get('Content-Type')).toBe(json)
    expect(await fetched.json()).toContain(sent)
  })

  it('reports an unreachable server without throwing', async () => {
    const nowhere = 'http://127.0.0.1:1/'
    const describeFailure = () => 'No luck'
    const texts = await Promise.all(
      [{}, { method: 'DELETE' as const }, { describeFailure }].map(async (wanted) => {
        const { status, error } = await request({ url: nowhere, ...wanted })
        return status === 0 && error
      }),
    )
    const byPage = expect.stringContaining('TypeError: fetch failed')
    expect(texts).toEqual(
      form === 'browser' ? [byPage, byPage, 'No luck'] : ['fetch failed', byPage, 'fetch failed'],
    )
    await expect(fetchAnswer({ url: nowhere })).rejects.toThrow(/^fetch failed$/)
  })

  it('ends an aborted request', async () => {
    const leaving = new AbortController()
    answer = () => leaving.abort(new Error('The user left'))
    const { signal } = leaving
    expect(await request({ url, signal })).toEqual(failure(0, 'Aborted'))
    expect(await request({ method: 'POST', url, signal })).toEqual(failure(0, 'Aborted'))
  })
})

describe('waiting in a browser', () => {
  const open: ServerResponse[] = []
  beforeEach(() => actAs('browser'))
  afterEach(() => {
    for (const response of open.splice(0)) response.destroy()
  })
  const stayedSilent = () =>
    new Promise<void>((resolve) => {
      answer = (_, response) => {
        open.push(response)
        resolve()
      }
    })

  it('gives a GET up when no answer begins within the limit', async () => {
    stayedSilent()
    const result = await request({ url, timeLimitMs: 30 })
    expect(result).toEqual(failure(0, 'Network error: request timed out.'))
  })

  it.each([{}, { byPage: true }])('gives every GET up after 15 s, sent with %o', async (form) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    onTestFinished(() => void vi.useRealTimers())
    const isSilent = stayedSilent()
    const result = request({ url, ...form })
    await isSilent
    vi.advanceTimersByTime(15_000)
    expect(await result).toEqual(failure(0, 'Network error: request timed out.'))
  })

  it('lets the body take longer than the limit', async () => {
    answer = (_, response) => {
      response.writeHead(200).write('{"slow":')
      setTimeout(() => response.end('true}'), 1100)
    }
    expect(await request({ url, timeLimitMs: 1000 })).toEqual(success({ slow: true }))
  })

  it('ends a request that is aborted amid its answer', async () => {
    const leaving = new AbortController()
    answer = (_, response) => {
      open.push(response)
      response.writeHead(200).write('{')
      setTimeout(() => leaving.abort(), 50)
    }
    expect(await request({ url, signal: leaving.signal })).toEqual(failure(0, 'Aborted'))
  })

  it('does not take a body that broke off for an empty one', async () => {
    answer = (_, response) => {
      response.writeHead(200, { 'content-length': 100 }).write('{"id":')
      setTimeout(() => response.destroy(), 20)
    }
    expect(await request({ method: 'PUT', url })).toEqual(failure(0, NOT_JSON))
    expect(await request({ url, mayBeEmpty: true })).toEqual(failure(0, NOT_JSON))
  })
})

it('names the cause of a failed fetch', () => {
  const cause = Object.assign(new Error(), { code: 'ECONNREFUSED' })
  const error = new TypeError('Failed to fetch', { cause })
  expect(describeFetchError(error)).toBe('TypeError: Failed to fetch (ECONNREFUSED)')
  expect(describeFetchError('offline')).toBe('Error: offline')
})
