import { once } from 'node:events'
import { afterAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { makeHarnessFrame, parseHarnessFrame } from '@/api/harness-frames'
import { signInTo, startTestServer } from '../test-server'

const server = await startTestServer()
afterAll(() => server.stop())

/** A phone on the link to the computers of its account, and what it hears of them. */
async function connect(username: string) {
  const phone = await signInTo(server, { username, deviceId: username })
  const query = new URLSearchParams({ device_id: username, access_token: phone.accessToken })
  const socket = new WebSocket(`${server.url.replace('http', 'ws')}/harness/v1/connect?${query}`)
  const news: unknown[] = []
  socket.on('message', (data) => {
    const frame = parseHarnessFrame(String(data))
    if (frame?.type === 'presence.update') news.push(frame.payload)
  })
  await once(socket, 'open')
  socket.send(JSON.stringify(makeHarnessFrame('client.hello', { protocolVersion: 3 })))
  await once(socket, 'message')
  return {
    news,
    turnOff: (deviceId: string) =>
      phone.send('POST', '/api/faults/computer', { do: 'offline', deviceId }),
  }
}

test('a phone hears of the computers of its own account only', async () => {
  const mine = await connect('demo')
  const others = await connect('local')
  await others.turnOff('studio')
  await mine.turnOff('office')
  await expect.poll(() => mine.news).toContainEqual({ deviceId: 'office', online: false })
  expect(mine.news).toHaveLength(1)
})
