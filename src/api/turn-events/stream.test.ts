/*
 * Runs streamCloudTurnEvents against a real HTTP server on this machine, so that fetch, decoding,
 * framing and numbering are tested together. Each test that uses the server sets `answer` before
 * it subscribes, and `follow` collects events until the subscription ends with a last event or an
 * error. The large-event test replaces fetch instead. The final test cuts the stream at random
 * places and subscribes again until the turn is done.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { SeededRandom } from '@/foundation/values/seeded-random'
import type { CloudAuth } from '../http/client-headers'
import { streamCloudTurnEvents } from './stream'
import type { EngineTurnEvent } from './turn-events'

/**
 * Shared by the tests, which replace it; the server looks it up at each request, so a new function
 * applies from the next request on.
 */
let answer: (request: IncomingMessage, response: ServerResponse) => void
const server = createServer((request, response) => answer(request, response))
let auth: CloudAuth

beforeAll(async () => {
  // Port 0 lets the system pick a free port, which is known only once the server listens. That is
  // why `auth` is filled in here.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  auth = { webUrl: `http://127.0.0.1:${port}/`, accessToken: 'token', deviceId: 'phone' }
})
afterAll(() => {
  // close() alone would wait for connections that are still open.
  server.closeAllConnections()
  server.close()
})

/** Follows a turn to the end of one subscription; gives its events and its error. */
function follow(afterSeq = 0): Promise<{ events: EngineTurnEvent[]; error?: unknown }> {
  const events: EngineTurnEvent[] = []
  return new Promise((resolve) => {
    streamCloudTurnEvents(
      auth,
      'turn 1',
      afterSeq,
      (event) => {
        events.push(event)
        // A last event aborts the subscription without calling onError, so the promise has to
        // resolve here. The other endings resolve through the error callback.
        if (event.type === 'done' || event.type === 'error') resolve({ events })
      },
      (error) => resolve({ events, error }),
    )
  })
}

const frame = (event: object) => `data: ${JSON.stringify(event)}\n\n`

it('asks for what comes after the last event and drops what it knows', async () => {
  let asked: unknown[] = []
  answer = (request, response) => {
    asked = [request.url, request.headers.accept, request.headers.authorization]
    // After 12, the events 11 and 12 are known already, the first 13 is delivered and its repeat
    // is dropped. The [DONE] frame then becomes a "done" event made by the client, with the turn's
    // id as both turnId and streamId.
    const events = [11, 12, 13, 13].map((seq) => frame({ type: 'delta', delta: '', seq }))
    response.end(`${events.join('')}data: [DONE]\n\n`)
  }
  expect((await follow(12)).events).toMatchObject([
    { type: 'delta', seq: 13 },
    { type: 'done', turnId: 'turn 1', streamId: 'turn 1', turnOutcome: 'complete' },
  ])
  expect(asked).toEqual([
    '/api/chat/turns/turn%201/events?after_seq=12',
    'text/event-stream',
    'Bearer token',
  ])
})

it('delivers events without a number, and counts on from the last one that has one', async () => {
  // 3 is delivered, and the next two have no usable number, so they pass and leave the last number
  // at 3. The event numbered 9 is invalid because its delta is no text, and it must not raise that
  // number, or 4 would be lost. The final 3 is a repeat.
  const events = [{ seq: 3 }, {}, { seq: 'odd' }, { delta: 5, seq: 9 }, { seq: 4 }, { seq: 3 }]
  answer = (_, response) =>
    response.end(events.map((event) => frame({ type: 'delta', delta: '', ...event })).join(''))
  expect((await follow()).events.map(({ seq }) => seq)).toEqual([3, undefined, undefined, 4])
})

it('takes a last frame that no blank line follows', async () => {
  // The text left over when the body ends is read as a frame too, and the event name supplies the
  // type.
  answer = (_, response) => response.end('event: error\ndata: {"error":"Out of credits"}')
  expect(await follow()).toMatchObject({ events: [{ type: 'error', error: 'Out of credits' }] })
})

it('reports a refusal, and an end without a last event', async () => {
  answer = (_, response) => response.writeHead(404).end()
  expect((await follow()).error).toMatchObject({ name: 'CloudTurnStreamHttpError', status: 404 })
  answer = (_, response) => response.end(frame({ type: 'delta', delta: '', seq: 1 }))
  expect(await follow()).toMatchObject({
    events: [{ type: 'delta', seq: 1 }],
    error: { name: 'CloudTurnStreamClosedError' },
  })
})

it('is silent once the caller has left', async () => {
  const onEvent = vi.fn()
  const onError = vi.fn()
  const closed = new Promise<void>((resolve) => {
    answer = (_, response) => {
      response.on('close', resolve)
      // Both events arrive in one write and the response stays open, so the second is already at
      // hand when the first one's callback leaves.
      response.write([1, 2].map((seq) => frame({ type: 'delta', delta: '', seq })).join(''))
    }
  })
  // The callback may use `leave` because events arrive only after the call has returned.
  const leave = streamCloudTurnEvents(
    auth,
    't',
    0,
    onEvent.mockImplementation(() => leave()),
    onError,
  )
  // The server sees the connection close, which shows that leaving also ends the request.
  await closed
  expect(onEvent).toHaveBeenCalledTimes(1)
  expect(onError).not.toHaveBeenCalled()
})

it('reads a large event in time, however small the pieces in which it arrives', async () => {
  // At 1400 bytes a piece this makes 2858 pieces, and only the last holds a line break. Splitting
  // the whole pending text at every piece would make the work grow with the square of the size.
  const event = { type: 'done', seq: 1, content: 'a'.repeat(4_000_000) }
  let rest = new TextEncoder().encode(frame(event))
  const body = new ReadableStream({
    pull(stream) {
      if (rest.length === 0) return stream.close()
      stream.enqueue(rest.subarray(0, 1400))
      rest = rest.subarray(1400)
    },
  })
  vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(new Response(body))
  const before = process.cpuUsage()
  expect((await follow()).events).toMatchObject([event])
  // cpuUsage counts microseconds, so the limit is two seconds of computing time, whatever the
  // waiting adds.
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(2000)
})

it('delivers each event once and in order, wherever text, frames and connections are cut', async () => {
  // These hold characters of several bytes that a cut can divide, line breaks that JSON escapes, a
  // line separator that it does not, and an end mark inside a text that must not end the turn.
  const texts = ['你好，世界', '👩‍💻 ok', 'plain', 'line\nbreak\r\n', '\u2028 data: [DONE]']
  for (let seed = 1; seed <= 100; seed++) {
    const { next, below } = new SeededRandom(seed)
    const turn = Array.from({ length: 20 }, (_, index) => {
      const text = texts[below(texts.length)]
      const fields = index === 19 ? { type: 'done', content: text } : { type: 'delta', delta: text }
      return { ...fields, seq: index + 1 }
    })

    answer = (request, response) => {
      const afterSeq = Number(new URL(request.url ?? '', 'http://x').searchParams.get('after_seq'))
      const lineEnd = next() < 0.5 ? '\n' : '\r\n'
      const resent = below(3)
      // Resending up to two known events tests the dropping of repeats. Without Math.max a
      // negative start would count from the end of the turn.
      const text = turn
        .slice(Math.max(0, afterSeq - resent))
        .map((event) => `: ping${lineEnd}data: ${JSON.stringify(event)}${lineEnd}${lineEnd}`)
        .join('')
      let rest = Buffer.from(text)
      // The cut may fall inside a character or a frame. An event cut short is no valid JSON, so it
      // is passed over and asked for again.
      if (next() < 0.7) rest = rest.subarray(0, below(rest.length))
      while (rest.length > 0) {
        const size = 1 + below(60)
        response.write(rest.subarray(0, size))
        rest = rest.subarray(size)
      }
      if (next() < 0.5) response.end()
      else setImmediate(() => response.destroy())
    }

    const received: EngineTurnEvent[] = []
    while (received.at(-1)?.type !== 'done') {
      // The count of received events serves as the last number, because the turn is numbered from
      // 1 without gaps: after 7 events the next request asks for what follows 7.
      received.push(...(await follow(received.length)).events)
    }
    expect(received, `seed ${seed}`).toMatchObject(turn)
  }
})
