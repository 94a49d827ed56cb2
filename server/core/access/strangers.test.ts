/*
 * Checks over real HTTP requests and sockets how the server treats those it does not know: foreign
 * pages, oversized bodies, password guessing, names that belong to others, broken sockets and
 * deeply nested input. One server is started for all tests and stopped at the end, so its accounts
 * and counters carry over from test to test. Where fetch or WebSocket would hide the details, the
 * tests write raw bytes to a TCP socket.
 */
import { once } from 'node:events'
import { connect } from 'node:net'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { OrbelServer } from '../../orbel-server'
import { DEMO_PASSWORD, signInTo, startTestServer } from '../../test-server'

let server: OrbelServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.stop())

/**
 * Extra headers are spread last, so a test can add an origin or replace the content type.
 */
const post = (path: string, body: unknown, headers = {}) =>
  fetch(server.url + path, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...headers },
    body: JSON.stringify(body),
  })
const login = (username: string, password: string) =>
  post('/api/client/login', { username, password, deviceId: 'd' })

// The password is wrong in all cases, so 401 proves that the request got as far as the password
// check, while 403 means that the page itself was refused. The same host name on another port is
// still a foreign page.
test.each([
  ['https://evil.example', 403],
  ['null', 403],
  ['http://localhost:1', 403],
  ['http://localhost', 403],
  ['capacitor://localhost', 401],
  ['itself', 401],
])('a page of %s gets %i for a wrong password', async (origin, status) => {
  // The server's address is known only after beforeAll, when this table has long been built;
  // 'itself' holds its place.
  const headers = { origin: origin === 'itself' ? server.url : origin }
  const body = { username: 'nobody', password: 'wrong', deviceId: 'd' }
  expect((await post('/api/client/login', body, headers)).status).toBe(status)

  const socket = new WebSocket(`${server.url.replace('http', 'ws')}/chat-notify/v1`, { headers })
  // once() rejects when the socket emits an error, which is how a refused handshake shows itself.
  const outcome = await once(socket, 'open').then(
    () => 'open',
    () => 'refused',
  )
  expect(outcome).toBe(status === 403 ? 'refused' : 'open')
  socket.terminate()
})

// The second value is the expected access-control-allow-origin; null is what get() returns when
// the header is absent.
test.each([
  ['capacitor://localhost', 'capacitor://localhost'],
  ['https://localhost', 'https://localhost'],
  ['http://localhost', null],
  ['https://evil.example', null],
])('a page of %s may read the answers if it is a phone', async (origin, allowed) => {
  const { accessToken, send } = await signInTo(server, { deviceId: origin })
  const { data: chat } = await send('POST', '/api/chat/sessions', {})
  const turns = `/api/chat/sessions/${(chat as { id: string }).id}/turns`
  const { data: turn } = await send('POST', turns, { content: 'hello' })
  const events = `/api/chat/turns/${(turn as { turnId: string }).turnId}/events`
  const ask = async (path: string, init: RequestInit = {}) => {
    const answer = await fetch(server.url + path, { ...init, headers: { origin, ...init.headers } })
    // Only status and headers matter here. Without the cancel, the event stream would stay open.
    await answer.body?.cancel()
    return answer
  }

  const preflight = await ask(turns, {
    method: 'OPTIONS',
    headers: {
      'access-control-request-method': 'POST',
      'access-control-request-headers': 'authorization,content-type',
    },
  })
  // Sent without a token on purpose: a phone must be able to read a refusal as well, or the app
  // could not tell 401 from a lost connection.
  const refusal = await ask('/api/client/me')
  const stream = await ask(events, { headers: { authorization: `Bearer ${accessToken}` } })
  const given = [preflight, refusal, stream].map(({ headers }) =>
    headers.get('access-control-allow-origin'),
  )
  expect(given).toEqual([allowed, allowed, allowed])
  // A foreign page gets 403 even for the stream, where it sends a valid token.
  expect([refusal.status, stream.status]).toEqual(allowed ? [401, 200] : [403, 403])
  if (allowed) {
    expect(preflight.headers.get('access-control-allow-headers')).toBe('authorization,content-type')
    expect(stream.headers.get('access-control-expose-headers')).toBe('*')
  }
})

test('no page of another site can show the app inside itself', async () => {
  const { headers } = await fetch(`${server.url}/terms`)
  expect(headers.get('content-security-policy')).toBe("frame-ancestors 'self'")
})

test('a refused socket that breaks off does not end the server', async () => {
  // Tried without a subprotocol and with the one Vite uses for hot reloading.
  for (const protocol of ['', 'Sec-WebSocket-Protocol: vite-hmr\r\n']) {
    const socket = connect(Number(new URL(server.url).port), 'localhost')
    // Without a listener, an error on this socket would be thrown and fail the test.
    socket.on('error', () => undefined)
    await once(socket, 'connect')
    socket.write(
      `GET /nowhere HTTP/1.1\r\nHost: localhost\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n${protocol}\r\n`,
    )
    // Sends a reset instead of a normal close, so the connection may already be broken when the
    // server turns to the request.
    socket.resetAndDestroy()
  }
  // An answer from the health route shows that the process is still running.
  expect((await fetch(`${server.url}/api/health`)).status).toBe(200)
})

test('strangers cannot fill the memory', async () => {
  // 100,000 characters are more than the 65,536 bytes allowed on the login path.
  const answer = await post('/api/client/login', { username: 'x'.repeat(100_000) })
  expect(answer.status).toBe(413)
})

test.each([
  ['far too much', '/api/client/login', 413],
  ['without being signed in', '/api/chat/sessions', 401],
  ['to nowhere', '/nothing', 404],
])('who sends %s reads so, even after the last byte', async (_what, path, status) => {
  // Chosen to lie between the limits: far over the 64 KB for login, hence 413, but under the 100
  // MB for other paths, which therefore answer with their own 401 and 404.
  const body = Buffer.alloc(80_000_000)
  const socket = connect(Number(new URL(server.url).port), 'localhost')
  await once(socket, 'connect')
  const head = `POST ${path} HTTP/1.1\r\nHost: localhost\r\nContent-Length: ${body.length}`
  socket.write(`${head}\r\n\r\n`)
  // Settles with whichever comes first: a socket error, or the write callback, which passes no
  // error once the whole body is handed over. A server that cut the connection early would make
  // this fail.
  const failure = await new Promise((resolve) => {
    socket.on('error', resolve).write(body, resolve)
  })
  expect(failure).toBeFalsy()
  // The answer may have arrived during the write; it waits in the socket's buffer until somebody
  // listens for data.
  const [answer] = await once(socket, 'data')
  // The spaces tie the number to the status line, as in "HTTP/1.1 413 ".
  expect(String(answer)).toContain(` ${status} `)
  socket.destroy()
})

test('whoever tries passwords has to wait, and the owner gets in afterwards', async () => {
  // Sent all at once, so that guessing in parallel is held back too: fewer than ten get as far as
  // the password check, and at least one is told 429.
  const attempts = Array.from({ length: 20 }, () => login('demo', 'wrong'))
  const statuses = (await Promise.all(attempts)).map(({ status }) => status)
  expect(statuses.filter((status) => status === 401).length).toBeLessThan(10)
  expect(statuses).toContain(429)
  // The right password may be held back at first, so it is tried every half second for up to 20
  // seconds.
  await vi.waitFor(async () => expect((await login('demo', DEMO_PASSWORD)).status).toBe(200), {
    timeout: 20_000,
    interval: 500,
  })
})

test('nobody can take the phone number of somebody else as a name', async () => {
  const body = { email: 'a@b.c', password: 'secret!!' }
  // A number counts however it is written, with country code, spaces or dashes, and an e-mail
  // address is no name either.
  for (const username of ['13800138000', '+86 138-0013-8000', 'me@home.example']) {
    expect((await post('/api/auth/register', { ...body, username })).status).toBe(400)
  }
})

test('a device that signs in again is heard over its new socket only', async () => {
  const { accessToken } = await signInTo(server, { username: 'local', deviceId: 'phone' })
  const socket = new WebSocket(`${server.url.replace('http', 'ws')}/chat-notify/v1`)
  await once(socket, 'open')
  socket.send(JSON.stringify({ op: 'auth', accessToken }))
  // Waits for the reply to the sign-in, so that the server knows this socket before the device
  // signs in again.
  await once(socket, 'message')
  // Listens before the second sign-in, or the close could pass unnoticed.
  const closed = once(socket, 'close')
  await signInTo(server, { username: 'local', deviceId: 'phone' })
  // once() yields the event's arguments, of which the first is the close code.
  expect((await closed)[0]).toBe(4001)
})

test('of an answer only the texts are kept, and the chat goes on', async () => {
  const device = await signInTo(server)
  const { data } = await device.send('POST', '/api/chat/sessions', {})
  const { id } = data as { id: string }
  const path = `/api/chat/sessions/${id}`
  const turn = await device.send('POST', `${path}/turns`, { content: '/play ask' })
  const { turnId } = turn.data as { turnId: string }
  const detail = () => device.send('GET', `${path}/status`)
  // Tries again while the callback throws, be it from the expect or because there is no active
  // turn yet.
  const question = await vi.waitFor(async () => {
    const { activeTurn } = (await detail()).data as {
      activeTurn: { pendingAskUser: { id: string; questions: { id: string }[] } }
    }
    expect(activeTurn.pendingAskUser).toBeTruthy()
    return activeTurn.pendingAskUser
  }, 25_000)
  // Kept as text: building and serialising arrays 200,000 levels deep could overflow the stack in
  // the test itself.
  const nested = '['.repeat(200_000) + ']'.repeat(200_000)
  const answer = await fetch(`${server.url}/api/chat/turns/${turnId}/ask-user`, {
    method: 'POST',
    headers: { authorization: `Bearer ${device.accessToken}` },
    body: `{"requestId":"${question.id}","answers":[{"questionId":"${question.questions[0]?.id}",
      "selectedOptionIds":[${nested},"a"],"otherText":${nested},"more":${nested}}]}`,
  })
  expect(answer.status).toBe(200)
  const stored = JSON.stringify((await device.send('GET', path)).data)
  // Of the two options sent, the nested array is gone and the text "a" is left.
  expect(stored).toContain('"selectedOptionIds":["a"]')
  expect(stored).not.toContain('[[[')
})
