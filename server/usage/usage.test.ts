/*
 * Runs the phone's traffic counter against a real test server: a recorded upload must first show
 * up in local storage, and a flush must then set the stored counts back to zero.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import { setTrafficReportAuth, trafficCounter } from '@/vault/status/traffic-counter'
import { signInTo, startTestServer } from '../test-server'

afterEach(() => vi.unstubAllGlobals())

test('the server takes note of the traffic, and the phone forgets it then', async () => {
  const storage = stubLocalStorage()
  const server = await startTestServer()
  const phone = await signInTo(server)
  setTrafficReportAuth({ getAccessToken: () => phone.accessToken, getWebUrl: () => server.url })
  trafficCounter.recordUpload(1000)
  // Polled, because the count need not be in storage as soon as `recordUpload` returns.
  await expect
    .poll(() => [...storage.values()], { timeout: 10_000 })
    .toContain('{"uploadBytes":1000,"downloadBytes":0}')
  await trafficCounter.flush()
  expect([...storage.values()]).toContain('{"uploadBytes":0,"downloadBytes":0}')
  await server.stop()
})
