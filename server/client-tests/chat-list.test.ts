import { afterAll, afterEach, beforeEach, expect, test } from 'vitest'
import { fetchAllCloudOrbels } from '@/api/orbels/cloud-orbels'
import { restartTestClient, signIn, startTestClient, type TestClient } from '../test-client'
import { startTestServer } from '../test-server'

const server = await startTestServer()
let client: TestClient

beforeEach(async () => {
  client = await startTestClient()
  await signIn(client, server)
})
afterEach(() => client.logout())
afterAll(() => server.stop())

const listed = async (id: string) =>
  (await client.getAgentBootstrap()).sessions.find((session) => session.id === id)

test('a chat on the server is the same after a restart, and gone everywhere once deleted', async () => {
  const { id } = await client.createSession({ cloudChat: true, title: 'Trip' })
  await client.setSessionPinned(id, true)
  await client.renameSession(id, 'Journey')
  await client.setSessionChatPrefs(id, { responseMode: 'detailed' })
  await client.finishWriting()

  client = await restartTestClient()
  expect(await client.getSession(id, { forceRefresh: true })).toMatchObject({
    title: 'Journey',
    pinnedAt: expect.any(String),
    responseMode: 'detailed',
  })
  await client.deleteSession(id)
  await client.registry.ensureFresh(true)
  expect(await listed(id)).toBeUndefined()
  await expect(client.getSession(id)).rejects.toThrow('Session not found')
})

test('a chat whose making was not answered is the next one asked for', async () => {
  const emptyChats = async () => {
    await client.registry.ensureFresh(true)
    const { sessions } = await client.getAgentBootstrap()
    return sessions.filter(({ title }) => title === 'New Chat')
  }
  const before = await emptyChats()
  server.faults.add({ path: '/api/chat/sessions', method: 'POST', dropAfterBytes: 0 })
  await expect(client.createSession({ cloudChat: true })).rejects.toThrow()
  expect(await emptyChats()).toHaveLength(before.length + 1)
  const make = () => client.createSession({ cloudChat: true })
  const made = await Promise.all([make(), make()])
  expect(new Set(made.map(({ id }) => id)).size).toBe(2)
  expect(await emptyChats()).toHaveLength(before.length + 2)
})

test('a shared conversation goes on here or on the server', async () => {
  const token = 'bread-without-kneading'
  for (const target of ['cloud', 'local'] as const) {
    const fork = await client.forkShare(token, target)
    expect(fork).toMatchObject({
      title: expect.stringContaining('Bread without kneading'),
      cloudChat: target === 'cloud',
    })
    expect(fork.messages.map(({ role }) => role)).toEqual(['user', 'assistant'])
  }
  await expect(client.forkShare('bread-read-only', 'cloud')).rejects.toThrow('此分享不可 Fork')
})

test('the home chat of an orbel has one record, which is archived with the orbel', async () => {
  const orbels = await fetchAllCloudOrbels(client.account.requireCloudAuth())
  const orbel = orbels.find(({ kind }) => kind === 'user')
  const options = { title: orbel!.name, orbelId: orbel!.id }
  const homes = await Promise.all([
    client.openCloudOrbelHome(orbel!.homeSessionId, options),
    client.openCloudOrbelHome(orbel!.homeSessionId, options),
  ])
  expect(homes[0]).toMatchObject(options)
  expect(homes[1].id).toBe(homes[0].id)

  await client.markCloudSessionRead(orbel!.homeSessionId)
  expect(await listed(homes[0].id)).toMatchObject({ hasUnread: false })
  await client.archiveCloudOrbel(orbel!.id)
  expect(await listed(homes[0].id)).toMatchObject({ archivedAt: expect.any(String) })
})
