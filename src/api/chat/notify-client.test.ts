import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ChatNotifyClient, type ChatNotifyOptions, chatNotifyUrl } from './notify-client'
import { parseChatNotifyMessage } from './notify-messages'

/** The browser's socket, with the server's side in the test's hands. */
class FakeSocket {
  static readonly OPEN = 1
  static all: FakeSocket[] = []
  readyState = 0
  sent: unknown[] = []
  closedByClient = false
  onopen?: () => void
  onmessage?: (event: { data: unknown }) => void
  onclose?: (event: { code: number }) => void

  constructor(readonly url: string) {
    FakeSocket.all.push(this)
  }
  send(text: string) {
    this.sent.push(JSON.parse(text))
  }
  close() {
    this.closedByClient = true
    this.serverCloses(1000)
  }
  open() {
    this.readyState = 1
    this.onopen?.()
  }
  serverSays(message: object) {
    this.onmessage?.({ data: JSON.stringify(message) })
  }
  serverCloses(code = 1006) {
    this.readyState = 3
    this.onclose?.({ code })
  }
}

const last = () => FakeSocket.all.at(-1) as FakeSocket
let accessToken = ''
const onAuthRejected = vi.fn()
const onSessionUpdated = vi.fn()

function startClient(options: Partial<ChatNotifyOptions> = {}) {
  const client = new ChatNotifyClient({
    getAuth: () =>
      accessToken ? { webUrl: 'https://server', accessToken, deviceId: 'phone' } : null,
    onSessionUpdated,
    onAuthRejected,
    ...options,
  })
  client.start()
  return client
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', FakeSocket)
  vi.spyOn(Math, 'random').mockReturnValue(0.5)
  FakeSocket.all = []
  accessToken = 'first'
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('signs in, passes news on and keeps the connection alive', () => {
  const client = startClient()
  expect(last().url).toBe('wss://server/chat-notify/v1?device_id=phone')
  last().open()
  last().serverSays({ type: 'ready' })
  expect(client.getStatus()).toBe('ready')
  last().serverSays({ type: 'session.updated', sessionId: 's', revision: 3 })
  expect(onSessionUpdated).toHaveBeenCalledWith(expect.objectContaining({ revision: 3 }))

  vi.advanceTimersByTime(90_000)
  const ping = { op: 'ping' }
  expect(last().sent).toEqual([{ op: 'auth', accessToken: 'first' }, ping, ping])
})

it('comes back after longer and longer waits, and soon again once it was ready', () => {
  startClient()
  for (const wait of [1000, 2000, 4000, 8000, 16_000, 30_000, 30_000]) {
    const count = FakeSocket.all.length
    last().serverCloses()
    vi.advanceTimersByTime(wait - 1)
    expect(FakeSocket.all).toHaveLength(count)
    vi.advanceTimersByTime(1)
    expect(FakeSocket.all).toHaveLength(count + 1)
  }
  last().serverSays({ type: 'ready' })
  last().serverCloses()
  vi.advanceTimersByTime(1000)
  expect(FakeSocket.all).toHaveLength(9)
})

it('stays away for five minutes when another connection took over, unless the sign-in changes', () => {
  const client = startClient()
  last().serverCloses(4000)
  expect(client.getStatus()).toBe('replaced')
  client.sync()
  vi.advanceTimersByTime(299_999)
  expect(FakeSocket.all).toHaveLength(1)
  vi.advanceTimersByTime(1)
  expect(FakeSocket.all).toHaveLength(2)

  last().serverCloses(4000)
  accessToken = 'second'
  client.sync()
  expect(FakeSocket.all).toHaveLength(3)
})

it('does not try a refused sign-in again until it changes or the app returns', () => {
  const client = startClient()
  const refuse = () => {
    last().open()
    last().serverSays({ type: 'error', code: 'AUTH_FAILED' })
    last().serverCloses()
    client.sync()
    vi.advanceTimersByTime(600_000)
  }
  refuse()
  expect(onAuthRejected).toHaveBeenCalledWith('first')
  expect([client.getStatus(), FakeSocket.all.length]).toEqual(['auth-rejected', 1])

  accessToken = 'second'
  client.sync()
  refuse()
  expect(FakeSocket.all).toHaveLength(2)

  client.stop()
  client.start()
  expect(FakeSocket.all).toHaveLength(3)
})

it('leaves one socket at most when the account changes, signs out or the app goes', () => {
  const client = startClient()
  const first = last()
  accessToken = 'second'
  client.sync()
  expect([first.closedByClient, FakeSocket.all.length]).toEqual([true, 2])
  first.serverSays({ type: 'ready' })
  expect(client.getStatus()).toBe('connecting')

  accessToken = ''
  client.sync()
  expect([last().closedByClient, client.getStatus()]).toEqual([true, 'idle'])

  accessToken = 'third'
  client.sync()
  last().serverCloses()
  client.stop()
  vi.advanceTimersByTime(600_000)
  expect(FakeSocket.all).toHaveLength(3)
})

it('keeps trying while no socket can be made', () => {
  const client = startClient({ getAuth: () => ({ webUrl: 'nowhere', accessToken, deviceId: '' }) })
  expect([client.getStatus(), vi.getTimerCount()]).toEqual(['offline', 1])
})

it('names no device that it does not know', () => {
  expect(chatNotifyUrl('http://localhost:3000/app')).toBe('ws://localhost:3002/chat-notify/v1')
})

const update = { type: 'session.updated', sessionId: 's', revision: 0, reason: 'turn', at: 'now' }
it.each([
  [
    { ...update, lastReadOrdinal: 0, extra: 1 },
    { ...update, lastReadOrdinal: 0 },
  ],
  [{ ...update, preview: { messageId: 'm' } }, update],
  [
    { ...update, preview: { text: '', messageId: 'm' } },
    { ...update, preview: { text: '', messageId: 'm' } },
  ],
  [{ ...update, revision: undefined }, null],
  [{ ...update, sessionId: '' }, null],
  [{ type: 'error' }, { type: 'error', code: 'UNKNOWN' }],
  [{ type: 'news' }, null],
  [[update], null],
])('reads %j', (message, expected) => {
  expect(parseChatNotifyMessage(JSON.stringify(message))).toEqual(expected)
})
