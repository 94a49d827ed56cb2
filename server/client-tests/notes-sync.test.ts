import { afterAll, afterEach, beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import type { SyncManager } from '@/vault/sync/manager'
import { calling, inAMoment, startTestEndpoint, streamed } from '../model/test-endpoint'
import { startSyncDevice } from '../sync/test-device'
import { signIn, startTestClient } from '../test-client'
import { startTestServer } from '../test-server'

const PATIENTLY = { timeout: 25_000 }

const server = await startTestServer()
let devices: SyncManager[] = []

beforeAll(async () => {
  for (const level of ['debug', 'info', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterAll(() => server.stop())
afterEach(() => {
  for (const device of devices) device.stop()
  devices = []
})

async function startDevice(username: string, deviceId: string, isPrivate: boolean) {
  const device = await startSyncDevice(server, { username, deviceId, isPrivate })
  devices.push(device)
  return device
}

it.each([
  ['in the open over HTTP', 'demo', false],
  ['encrypted through sockets', 'local', true],
])('notes reach the other devices, %s', async (_, username, isPrivate) => {
  const phone = await startDevice(username, 'phone', isPrivate)
  await phone.vaultFS.writeFileText('trips/湖边.md', '# 湖边\n\nBoat at nine.')
  phone.syncNow()
  const tablet = await startDevice(username, 'tablet', isPrivate)
  const text = () => tablet.vaultFS.readFileText('trips/湖边.md').catch(() => null)
  await expect
    .poll(() => {
      tablet.syncNow()
      return text()
    }, PATIENTLY)
    .toBe('# 湖边\n\nBoat at nine.')
  expect(tablet.getStatus()).toMatchObject({ lastError: '' })
})

/** Signs in and waits for the notes; `isHere` waits for one more. */
async function startClient({ url }: typeof server) {
  const client = await startTestClient()
  await signIn(client, { url })
  onTestFinished(() => client.logout())
  await client.setVaultSettings({ syncEnabled: true, privateSyncEnabled: false })
  const isHere = (path: string) =>
    expect.poll(() => client.vaultRead(path).then(Boolean, () => false), PATIENTLY).toBe(true)
  await isHere('Welcome.md')
  const { id: sessionId } = await client.createSession({ cloudChat: true })
  return { client, isHere, ask: (content: string) => client.sendChat({ sessionId, content }) }
}

it('a note that an agent in the cloud has written is there when its user looks', async () => {
  const { ask, isHere } = await startClient(server)
  const topic = `Tea ${Date.now()}`
  await ask(`Draft a meeting summary in my Notes: ${topic}`)
  await isHere(`Inbox/${topic}.md`)
})

it('so is one that it has written for a reminder', async () => {
  const endpoint = await startTestEndpoint()
  const model = { url: endpoint.url, key: '', name: 'model' }
  const theirs = await startTestServer({ model })
  onTestFinished(async () => {
    await theirs.stop()
    endpoint.stop()
  })
  const { client, ask, isHere } = await startClient(theirs)
  const { session } = await client.ensureCloudButler()
  client.setFocusedCloudSessionId(session.id)
  endpoint.answers.push(
    calling(['reminder_set', { name: 'Tea', text: 'Tea', task: 'Note it', schedule: inAMoment }]),
    streamed([{ content: 'I will.' }]),
    calling(['vault_write', { path: 'Inbox/Tea.md', content: 'Tea' }]),
    streamed([{ content: 'Noted.' }]),
  )
  await ask('Note the tea in a moment')
  await isHere('Inbox/Tea.md')
})
