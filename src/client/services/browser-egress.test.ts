import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '@/api/http/fetch.stub'
import { browserEgressMembers } from './browser-egress'

afterEach(() => vi.unstubAllGlobals())

const membersFor = (auth: typeof TEST_AUTH | null) =>
  browserEgressMembers({ cloudAuth: () => auth })

test('the exit of the cloud browser can be seen and chosen, and every failure is an answer', async () => {
  const devices = [
    { deviceId: 'd1', name: 'Old' },
    { deviceId: 'd2', name: 'Desk', active: true },
  ]
  const sent = answerFetch(
    [200, { devices }],
    [200, { route: 'device' }],
    [500, { error: 'Broken' }],
  )
  const members = membersFor(TEST_AUTH)
  expect(await members.getBrowserEgress()).toMatchObject({
    ok: true,
    overview: { devices },
    status: { role: 'idle', activeDeviceName: 'Desk' },
  })
  expect(await members.setBrowserEgressRoute('device')).toMatchObject({ ok: true })
  expect(await members.setBrowserEgressFailPolicy('wait')).toEqual({ ok: false, error: 'Broken' })
  expect(sent.map((request) => request.body)).toEqual([
    undefined,
    { route: 'device' },
    { failPolicy: 'wait' },
  ])
})

test('without an account there is an answer and no request', async () => {
  const sent = answerFetch()
  const members = membersFor(null)
  expect(await members.getBrowserEgress()).toEqual({ ok: false, error: 'Not signed in' })
  expect(sent).toEqual([])
})
