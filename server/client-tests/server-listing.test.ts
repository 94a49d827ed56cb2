import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatSession } from '@/foundation/records/chat-records'
import { signIn, startTestClient, type TestClient } from '../test-client'
import { signInTo, startTestServer } from '../test-server'

const CHATS = '/api/chat/sessions'
const MINUTE = 60_000

const server = await startTestServer()
const otherDevice = await signInTo(server, { deviceId: 'other' })
let client: TestClient

beforeEach(async () => {
  client = await startTestClient()
  await signIn(client, server)
  await client.registry.ensureFresh(true)
})
afterEach(async () => {
  vi.restoreAllMocks()
  await client.logout()
})
afterAll(() => server.stop())

async function createElsewhere(title: string): Promise<string> {
  const { data } = await otherDevice.send('POST', CHATS, { title })
  return (data as { id: string }).id
}

const titles = () => client.chats.all().map(({ title }) => title)

test('only chats that the server lists, or has had time to, go when they are deleted', async () => {
  const unlisted = await client.createSession({
    cloudChat: true,
    title: 'never listed',
    existingServerSessionId: 'too new',
  })
  const changes: Record<string, Partial<ChatSession>> = {
    'just made': { createdAt: new Date().toISOString() },
    'of a task': { miniprogTask: true },
    'of a channel': { channelLane: 'im' },
    'of an orbel': { orbelRole: 'home' },
  }
  for (const [title, change] of Object.entries(changes)) {
    const serverId = await createElsewhere(title)
    await client.registry.ensureFresh(true)
    const record = client.chats.all().find((chat) => chat.serverSessionId === serverId)
    Object.assign(record!, { createdAt: '2026-01-01T00:00:00.000Z' }, change)
    await otherDevice.send('DELETE', `${CHATS}/${serverId}`)
  }
  await client.registry.ensureFresh(true)
  const [gone, ...kept] = Object.keys(changes)
  expect(titles()).toEqual(expect.arrayContaining(['never listed', ...kept]))
  expect(titles()).not.toContain(gone)

  client.chats.get(unlisted.id)!.createdAt = new Date(Date.now() - 6 * MINUTE).toISOString()
  await client.registry.ensureFresh(true)
  expect(titles()).not.toContain('never listed')
})

test('a listing that breaks off adds chats but removes none, and is soon asked for again', async () => {
  for (let i = 1; i <= 51; i++) await createElsewhere(`Chat ${i}`)
  const send = fetch
  const breaking = vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, options) => {
    if (String(url).includes('page=2')) throw new TypeError('Failed to fetch')
    return send(url, options)
  })
  const lost = await client.createSession({ cloudChat: true, title: 'Lost' })
  client.chats.get(lost.id)!.createdAt = '2026-01-01T00:00:00.000Z'
  await otherDevice.send('DELETE', `${CHATS}/${lost.serverSessionId}`)
  const later = Date.now() + MINUTE
  vi.spyOn(Date, 'now').mockReturnValue(later)
  await expect(client.listCloudSessions()).rejects.toThrow('could not be listed')
  expect(titles()).toEqual(expect.arrayContaining(['Lost', 'Chat 51']))

  breaking.mockRestore()
  await client.listCloudSessions()
  expect(titles()).toContain('Chat 1')
  await client.registry.ensureFresh(true)
  expect(titles()).not.toContain('Lost')
})

test('what was listed before a sign-out does not count for the next sign-in', async () => {
  await client.logout()
  server.faults.add({ path: CHATS, method: 'GET', times: 100, status: 503 })
  await signIn(client, server)
  await expect(client.listCloudSessions()).rejects.toThrow('could not be listed')
  server.faults.clear()
})

test('a chat stays that slipped from page to page while the listing was read', async () => {
  for (let i = 1; i <= 51; i++) await createElsewhere(`Chat ${i}`)
  const newest = await createElsewhere('Newest')
  await client.registry.ensureFresh(true)
  for (const chat of client.chats.all()) chat.createdAt = '2026-01-01T00:00:00.000Z'
  const before = titles()

  const send = fetch
  const slipping = vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, options) => {
    if (String(url).includes('page=2')) await otherDevice.send('DELETE', `${CHATS}/${newest}`)
    return send(url, options)
  })
  await client.registry.ensureFresh(true)
  slipping.mockRestore()
  expect(titles()).toEqual(before)
})

test('of two records of one chat the richer one stays, with the focus', async () => {
  const { id } = await client.createSession({ cloudChat: true, title: 'Twice' })
  const record = client.chats.get(id)!
  const reply = { id: 'r1', role: 'assistant', content: 'Hi', createdAt: '' } as const
  client.chats.add({ ...record, id: 'copy', messages: [reply] })
  client.setFocusedCloudSessionId(id)
  await client.registry.ensureFresh(true)
  const { serverSessionId } = record
  expect(
    client.chats.all().filter((chat) => chat.serverSessionId === serverSessionId),
  ).toHaveLength(1)
  expect(client.memory.focusedId).toBe('copy')
  client.setFocusedCloudSessionId(null)
})

test('a long list is asked for less often while a chat is on screen', async () => {
  for (let i = client.chats.all().length; i <= 200; i++) await createElsewhere(`Chat ${i}`)
  await client.registry.ensureFresh(true)
  const request = vi.spyOn(globalThis, 'fetch')
  const clock = vi.spyOn(Date, 'now')
  const start = Date.now()
  const requestsAfter = async (seconds: number) => {
    clock.mockReturnValue(start + seconds * 1000)
    await client.registry.keepFresh()
    return request.mock.calls.filter(([url]) => String(url).includes('page=')).length
  }
  expect(await requestsAfter(15)).toBe(0)
  expect(await requestsAfter(30)).toBe(5)
  // The clock is set back by an hour.
  expect(await requestsAfter(-3600)).toBe(10)
})
