/*
 * Checks how the egress calls turn server answers into overviews or errors, with `fetch` answered
 * by a stub. The cases cover a sparse answer filled up with defaults, a change sent as a partial
 * body, and failures that must come out as `BrowserEgressApiError`.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '../http/fetch.stub'
import { fetchEgressOverview, updateEgressSettings } from './browser-egress-service'

afterEach(() => vi.unstubAllGlobals())

test('an overview without its lists and marks is complete all the same', async () => {
  // The number 7 is no known route and becomes 'default', 'wait' is kept, and the null entry is
  // dropped from the devices without spoiling the rest.
  answerFetch([200, { available: true, route: 7, failPolicy: 'wait', devices: [null] }])
  expect(await fetchEgressOverview(TEST_AUTH)).toEqual({
    available: true,
    reason: null,
    platformDefault: null,
    route: 'default',
    failPolicy: 'wait',
    devices: [],
    status: {
      effective: null,
      activeDeviceId: null,
      since: null,
      desktopRunning: false,
      deviceConnected: false,
    },
  })
})

test('a change is sent alone and answers the new overview', async () => {
  const sent = answerFetch([200, { route: 'device', devices: [{ deviceId: 'mac' }] }])
  const overview = await updateEgressSettings(TEST_AUTH, { route: 'device' })
  expect(overview).toMatchObject({ route: 'device', devices: [{ deviceId: 'mac' }] })
  expect(sent[0]).toMatchObject({
    method: 'PUT',
    path: '/api/client/egress',
    body: { route: 'device' },
  })
})

// A 204 is a success without a body, yet the change must reject, as nothing in it confirms the new
// settings. Status 0 marks a request that got no answer at all.
test.each([
  [[404], { status: 404, message: 'HTTP 404' }],
  [
    [403, { error: 'Not in your plan', code: 'PLAN' }],
    { message: 'Not in your plan', code: 'PLAN' },
  ],
  [[204], { status: 204 }],
  [new Error('Connection refused'), { status: 0, message: 'Connection refused' }],
] as const)('tells why a change failed: %j', async (answer, expected) => {
  answerFetch(answer instanceof Error ? answer : [...answer])
  const change = updateEgressSettings(TEST_AUTH, { failPolicy: 'wait' })
  await expect(change).rejects.toMatchObject({ name: 'BrowserEgressApiError', ...expected })
})
