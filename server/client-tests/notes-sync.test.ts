import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest'
import type { SyncManager } from '@/vault/sync/manager'
import { startSyncDevice } from '../sync/test-device'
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
