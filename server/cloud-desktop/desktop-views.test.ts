/*
 * Opens views over HTTP on a running test server and checks through real sockets that a wrong key
 * is turned away and that an ended view closes its picture socket. The tests share one server and
 * one signed-in phone.
 */
import { once } from 'node:events'
import { afterAll, afterEach, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { signInTo, startTestServer } from '../test-server'

const server = await startTestServer()
const phone = await signInTo(server)
// The forgotten case moves the date ahead; the next test needs the real one back.
afterEach(() => vi.useRealTimers())
afterAll(() => server.stop())

async function openView() {
  const { data } = await phone.send('POST', '/api/client/desktop/screens/1/view')
  const { viewId, media, input } = data as {
    viewId: string
    media: { url: string }
    input: { url: string }
  }
  return { viewId, pictures: media.url, input: input.url }
}

const withoutKey = (url: string) => url.replace(/key=[^&]*/, 'key=guess')

test('a screen shows itself and obeys only with the keys of its view', async () => {
  const { pictures, input } = await openView()
  for (const url of [pictures, input]) {
    const [code] = await once(new WebSocket(withoutKey(url)), 'close')
    expect(code).toBe(4401)
  }
  const socket = new WebSocket(pictures)
  expect(String(await once(socket, 'message'))).toContain('<svg')
  socket.close()
})

// The date jumps 31 s, past the 30 s a view may go unrenewed. Only Date is faked, so the server's
// intervals keep running and can end the view.
test.each([
  ['closed', (viewId: string) => phone.send('DELETE', `/api/client/desktop/views/${viewId}`)],
  ['forgotten', () => vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 31_000 })],
])('a view that was %s sends no more pictures', async (_, end) => {
  const { viewId, pictures } = await openView()
  const socket = new WebSocket(pictures)
  await once(socket, 'message')
  // Listens before the view ends, as a close that came earlier would be missed and the test would
  // hang.
  const closed = once(socket, 'close')
  await end(viewId)
  await closed
})
