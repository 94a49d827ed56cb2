import { afterEach, expect, test, vi } from 'vitest'
import { setTrafficReportAuth, trafficCounter } from '@/vault/sync/traffic-counter'
import { signInTo, startTestServer } from '../test-server'

afterEach(() => vi.unstubAllGlobals())

test('the server takes note of the traffic, and the phone forgets it then', async () => {
  let stored = ''
  vi.stubGlobal('localStorage', { setItem: (_: string, value: string) => (stored = value) })
  const server = await startTestServer()
  const phone = await signInTo(server)
  setTrafficReportAuth({ getAccessToken: () => phone.accessToken, getWebUrl: () => server.url })
  trafficCounter.recordUpload(1000)
  expect(JSON.parse(stored)).toEqual({ uploadBytes: 1000, downloadBytes: 0 })
  await trafficCounter.flush()
  expect(JSON.parse(stored)).toEqual({ uploadBytes: 0, downloadBytes: 0 })
  await server.stop()
})
