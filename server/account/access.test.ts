import { afterAll, afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { postOwnAvatar } from '@/api/media/own-avatar'
import { converse } from '../chats/test-device'
import { TransferTickets } from '../sync/transfer-tickets'
import { signInTo, startTestServer } from '../test-server'

const server = await startTestServer()
const owner = await signInTo(server)
const stranger = await signInTo(server, { username: 'local', deviceId: 'other' })
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})
afterAll(() => server.stop())

type Request = [method: string, path: string, body?: object]

/** The first entry of one of the owner's lists. */
async function firstIn(
  path: string,
  list: string,
): Promise<{ id: string; orbel?: { id: string } }> {
  const { data } = await owner.send('GET', path)
  return (data as Record<string, { id: string }[]>)[list]![0]!
}

test.each<[string, () => Promise<Request>]>([
  ['a chat', async () => ['GET', `/api/chat/sessions/${(await converse(owner, 'Hello')).chatId}`]],
  [
    'a reply',
    async () => {
      const { turn } = await converse(owner, 'Hello')
      return ['POST', `/api/chat/turns/${turn.turnId}/cancel`]
    },
  ],
  [
    'an orbel',
    async () => {
      const { id } = await firstIn('/api/client/orbels', 'orbels')
      return ['PATCH', `/api/client/orbels/${id}`, { name: 'Mine' }]
    },
  ],
  [
    'a reminder',
    async () => {
      const { id, orbel } = await firstIn('/api/client/timers', 'timers')
      return ['PATCH', `/api/client/orbels/${orbel?.id}/timers/${id}`, { enabled: false }]
    },
  ],
  [
    'a memory',
    async () => {
      await owner.send('POST', '/api/client/memory/items', { content: 'I like tea' })
      const { id } = await firstIn('/api/client/memory/items', 'items')
      return ['PATCH', `/api/client/memory/items/${id}`, { content: 'I like coffee' }]
    },
  ],
  [
    'a secret',
    async () => {
      const { id } = await firstIn('/api/client/secrets', 'secrets')
      return ['PATCH', `/api/client/secrets/${id}`, { label: 'Mine' }]
    },
  ],
  [
    'a gift',
    async () => {
      const { id } = await firstIn('/api/client/credit-grants', 'items')
      return ['POST', `/api/client/credit-grants/${id}/claim`]
    },
  ],
  [
    'a view of a screen',
    async () => {
      const { data } = await owner.send('POST', '/api/client/desktop/screens/1/view')
      const { viewId } = data as { viewId: string }
      return ['POST', `/api/client/desktop/views/${viewId}/heartbeat`]
    },
  ],
])('%s is there for its own account only', async (_, prepare) => {
  const request = await prepare()
  expect((await stranger.send(...request)).status).toBe(404)
  expect((await owner.send(...request)).status).toBe(200)
})

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** Gives something new that opens a door, as a check whether it still does. */
type Key = () => Promise<() => Promise<boolean>>

test.each<[string, lifetimeMs: number, Key]>([
  [
    'a sign-in',
    90 * DAY,
    async () => {
      const { send } = await signInTo(server, { deviceId: 'kept' })
      return async () => (await send('GET', '/api/client/me')).status === 200
    },
  ],
  [
    'a key for the model',
    90 * DAY,
    async () => {
      const { modelKey } = await signInTo(server, { deviceId: 'kept' })
      return async () => {
        const answer = await fetch(`${server.url}/api/llm/v1/chat/completions`, {
          method: 'POST',
          headers: { authorization: `Bearer ${modelKey}` },
          body: JSON.stringify({ messages: [{ role: 'user', content: 'Hello' }] }),
        })
        return answer.ok
      }
    },
  ],
  [
    'a code by SMS',
    5 * MINUTE,
    async () => {
      // One that has sent no code yet: the next one has to wait a minute, also for another try.
      const other = await startTestServer()
      onTestFinished(other.stop)
      const { send } = await signInTo(other)
      const phone = '13800138000'
      const log = vi.spyOn(console, 'log').mockReturnValue()
      await send('POST', '/api/auth/sms/send', { phone, purpose: 'login' })
      const code = /\d{6}$/.exec(String(log.mock.lastCall))?.[0]
      const body = { phone, code, deviceId: 'new' }
      return async () => (await send('POST', '/api/client/login/sms', body)).status === 200
    },
  ],
  [
    'a link of a file',
    HOUR,
    async () => {
      const phone = await signInTo(server, { deviceId: 'kept' })
      const upload = await postOwnAvatar(phone, { bytes: new Uint8Array([1]) })
      const ref = encodeURIComponent((upload.ok && upload.avatar.ref) || '')
      const { data } = await phone.send('GET', `/api/client/media/resolve?ref=${ref}`)
      return async () => (await fetch((data as { url: string }).url)).ok
    },
  ],
  [
    'the address of a note’s content',
    HOUR,
    async () => {
      const tickets = new TransferTickets()
      const ticket = tickets.issue({ accountId: 'a', versionId: 'v' })
      return async () => tickets.find(ticket) !== undefined
    },
  ],
])('%s opens its door no longer than it should', async (_, lifetimeMs, makeKey) => {
  vi.useFakeTimers({ toFake: ['Date'] })
  for (const [passedMs, isOpen] of [
    [0.9 * lifetimeMs, true],
    [1.1 * lifetimeMs, false],
  ] as const) {
    const opens = await makeKey()
    vi.setSystemTime(Date.now() + passedMs)
    expect(await opens()).toBe(isOpen)
  }
})
