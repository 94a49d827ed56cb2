/*
 * Checks that the installation keeps its id over restarts, finds its name, and gives the server
 * records and headers without blanks. Local storage is a map and the navigator a fixed object,
 * both set up anew before each test. The module under test holds its device info in a module
 * variable, so `start` imports a new copy of it, and a restart is a second `start` over the same
 * map.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PlatformName } from '@/platform/platform-name'

const stored = new Map<string, string>()

beforeEach(() => {
  stored.clear()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  })
  vi.stubGlobal('navigator', { userAgent: 'Test 1.0', platform: 'Linux x86_64' })
})

afterEach(() => vi.unstubAllGlobals())

/** A fresh start of the app on the given platform. */
async function start(platform: PlatformName = 'web') {
  // Without the reset, the import below would return the copy that already holds a device. The
  // platform is replaced after it, on the new copy of `platform-name` that `device-identity` will
  // share; on an older copy the change would go unnoticed.
  vi.resetModules()
  const { replacePlatform } = await import('@/platform/platform-name')
  replacePlatform(platform)
  return import('./device-identity')
}

test('keeps its id over restarts, and takes the app version from whoever knows it', async () => {
  const first = await start()
  const { deviceId } = first.getDeviceInfo()
  expect(first.getDeviceInfo('0.34.0')).toMatchObject({ deviceId, appVersion: '0.34.0' })
  // A version given once stays for callers that give none.
  expect(first.getDeviceInfo()).toHaveProperty('appVersion', '0.34.0')

  const second = await start()
  expect(second.currentDeviceId()).toBe(deviceId)
})

test('works where storage is forbidden', async () => {
  const forbidden = () => {
    throw new Error('SecurityError')
  }
  vi.stubGlobal('localStorage', { getItem: forbidden, setItem: forbidden })
  const { currentDeviceId } = await start()
  expect(currentDeviceId()).toBeTruthy()
  // The id can't be read back from storage here, so the held device info is what keeps it the
  // same.
  expect(currentDeviceId()).toBe(currentDeviceId())
})

// A stored name wins over the platform's default once it is trimmed and rid of a '.local' ending
// in upper or lower case. ' .local ' leaves nothing, so the default is used after all.
test.each<[PlatformName, string | undefined, string, 'web' | 'mobile']>([
  ['ios', undefined, 'iOS Device', 'mobile'],
  ['android', undefined, 'Android Device', 'mobile'],
  ['web', undefined, 'Linux x86_64', 'web'],
  ['ios', ' Pad.LOCAL ', 'Pad', 'mobile'],
  ['ios', ' .local ', 'iOS Device', 'mobile'],
])('on %s with the name %j it is called %j', async (platform, name, deviceName, client) => {
  if (name) stored.set('orbel_device_name', name)
  const { getDeviceInfo } = await start(platform)
  expect(getDeviceInfo()).toMatchObject({ platform, deviceName, client })
})

test('the records for the server leave out what is not known', async () => {
  const { toClientContext, toDeviceRegistration } = await start()
  // The blank name shows where the two records differ: the registration drops empty texts but
  // keeps ' ', while the client context trims first and so leaves it out.
  const device = { deviceId: 'd1', platform: 'web', client: 'web', deviceName: ' ' } as const
  expect(toDeviceRegistration({ ...device, osVersion: '' })).toEqual(device)
  expect(toClientContext({ ...device, appVersion: ' 1.0 ' })).toEqual({
    platform: 'web',
    client: 'web',
    appVersion: '1.0',
  })
})

test('headers name this device, another one, or none', async () => {
  const { currentDeviceId, withCurrentDeviceHeaders } = await start()
  const name = 'X-Orbel-Device-Id'
  expect(withCurrentDeviceHeaders({ A: 'b' })).toMatchObject({ A: 'b', [name]: currentDeviceId() })
  expect(withCurrentDeviceHeaders({}, 'other')).toHaveProperty(name, 'other')
  // Null, not undefined: undefined would bring in the default, which is this device's id.
  expect(withCurrentDeviceHeaders({}, null)).not.toHaveProperty(name)
})
