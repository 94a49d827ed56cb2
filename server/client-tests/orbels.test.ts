import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { getHost, setHost } from '@/platform/host'
import { replacePlatform } from '@/platform/platform-name'
import type { OrbelServer } from '../orbel-server'
import { restartTestClient, signIn, startTestClient, type TestClient } from '../test-client'
import { signInTo, startTestServer } from '../test-server'

let server: OrbelServer
let client: TestClient

beforeEach(async () => {
  server = await startTestServer()
  client = await startTestClient()
})
afterEach(async () => {
  await client.logout()
  await server.stop()
})

test('an orbel comes and goes with its home chat, and nobody signed out has any', async () => {
  await expect(client.listCloudOrbels()).rejects.toThrow('云端奥贝需要登录 Orbel 账号。')
  await signIn(client, server)

  const { avatars } = await client.getCloudOrbelCatalog()
  const soul = 'Knows every bird by its song.'
  vi.spyOn(client, 'getSession').mockRejectedValueOnce(new Error('The connection broke'))
  const { orbel, session } = await client.createCloudOrbel({
    name: 'Merle',
    avatarId: avatars[0]!.id,
    soul,
  })
  expect(session).toMatchObject({ title: 'Merle', orbelId: orbel.id, cloudChat: true })
  expect((await client.listCloudOrbels()).map(({ id }) => id)).toContain(orbel.id)
  expect(await client.getCloudOrbelSoul(orbel.id)).toContain(soul)

  await client.deleteCloudOrbel(orbel.id)
  expect(client.getSessionSync(session.id)).toBeNull()
  expect((await client.listCloudOrbels()).map(({ id }) => id)).not.toContain(orbel.id)
})

test('the butler is there for everybody, with its home chat', async () => {
  await signIn(client, server)
  const { butler, session } = await client.ensureCloudButler()
  expect(session).toMatchObject({ orbelId: butler.orbel.id, title: butler.orbel.name })
  expect((await client.getCloudButler())?.homeSessionId).toBe(butler.homeSessionId)
  const { settings } = await client.updateCloudButlerSettings({ observeLevel: 'off' })
  expect(settings.observeLevel).toBe('off')
  expect(await client.getCloudButlerSettings()).toMatchObject({ settings })
})

test('a secret saved once is listed with the account', async () => {
  await signIn(client, server)
  const input = { name: 'MAP_KEY', value: 'a-long-secret-value' }
  expect(await client.cloudSecrets({ op: 'create', input })).toMatchObject({ ok: true })
  expect(await client.cloudSecrets({ op: 'overview' })).toMatchObject({
    overview: { secrets: expect.arrayContaining([expect.objectContaining({ name: 'MAP_KEY' })]) },
  })
})

/** The phone may show reminders, and is put away when the test says so. */
async function startOnPhone() {
  replacePlatform('ios')
  onTestFinished(() => replacePlatform('web'))
  const plan = vi.fn(async () => {})
  const onActiveChange = vi.fn((_: (isActive: boolean) => void) => () => {})
  const { app, notifications, ...host } = getHost()
  setHost({
    ...host,
    app: { ...app, onActiveChange },
    notifications: { ...notifications, isAllowed: async () => true, plan },
  })
  client = await restartTestClient()
  const putAway = () => {
    for (const [tell] of onActiveChange.mock.calls) tell(false)
  }
  return { plan, putAway }
}

test('a phone that is put away as its connection breaks has the reminders of a moment ago', async () => {
  const { plan } = await startOnPhone()
  // Or the app itself would ask for the list, too.
  replacePlatform('web')
  await signIn(client, server)
  const { fetch } = globalThis
  let lists = 0
  const requests = vi.spyOn(globalThis, 'fetch').mockImplementation((url, init) => {
    if (String(url).endsWith('/timers') && ++lists > 1) return Promise.reject(new Error('Offline'))
    return fetch(url, init)
  })
  onTestFinished(() => requests.mockRestore())
  await Promise.allSettled([client.listCloudTimers(), client.listCloudTimers()])
  expect(lists).toBe(2)
  await expect.poll(() => plan.mock.lastCall).toEqual([expect.arrayContaining([expect.anything()])])
})

test.each([true, false])(
  'a phone knows at once of a reminder that an agent sets, until its user signs out, in the cloud: %s',
  async (cloudChat) => {
    const { plan } = await startOnPhone()
    await signIn(client, server)
    await expect.poll(() => client.mcpClient.getTools()).not.toHaveLength(0)
    const { id: sessionId } = await client.createSession({ cloudChat })
    await client.sendChat({ sessionId, content: '/play remind' })
    const water = expect.objectContaining({ body: 'Drink some water' })
    await expect.poll(() => plan.mock.lastCall).toEqual([expect.arrayContaining([water])])
    const isOver = () => expect.poll(() => client.isSessionTurnActive(sessionId)).toBe(false)
    await isOver()
    const lists = vi.spyOn(globalThis, 'fetch')
    onTestFinished(() => lists.mockRestore())
    await client.sendChat({ sessionId, content: 'Thanks' })
    await isOver()
    expect(lists.mock.calls.filter(([url]) => String(url).endsWith('/timers'))).toEqual([])
    await client.logout()
    await expect.poll(() => plan.mock.lastCall).toEqual([[]])
  },
)

test('a phone that is put away knows of a reminder that another device has set', async () => {
  const { plan, putAway } = await startOnPhone()
  await signIn(client, server)
  await expect.poll(() => plan.mock.lastCall).toBeDefined()
  const tablet = await signInTo(server, { deviceId: 'tablet' })
  const schedule = { type: 'daily', timeOfDay: '09:00' }
  const params = {
    name: 'reminder.set',
    arguments: { name: 'Feed the cat', text: 'Fish', schedule },
  }
  await tablet.send('POST', '/api/mcp', { id: 1, method: 'tools/call', params })
  putAway()
  const cat = expect.objectContaining({ body: 'Feed the cat' })
  await expect.poll(() => plan.mock.lastCall).toEqual([expect.arrayContaining([cat])])
})
