import { once } from 'node:events'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { WebSocket } from 'ws'
import { makeHarnessFrame, parseHarnessFrame } from '@/api/harness-frames'
import { refused, startTestEndpoint, streamed } from '../model/test-endpoint'
import type { OrbelServer } from '../orbel-server'
import { signInTo, startTestServer } from '../test-server'

let server: OrbelServer
// Each try of a test begins with a new server: what the last one has left there would fail it.
beforeEach(async () => {
  server = await startTestServer()
  return server.stop
})

/** One phone, on which each account has a link to its computers, and what it hears of them. */
async function connect(username: string, to = server) {
  const phone = await signInTo(to, { username, deviceId: 'phone' })
  const query = new URLSearchParams({ device_id: 'phone', access_token: phone.accessToken })
  const socket = new WebSocket(`${to.url.replace('http', 'ws')}/harness/v1/connect?${query}`)
  const heard: Record<string, unknown[]> = {
    'presence.update': [],
    'host.bind.result': [],
    'turn.submit.result': [],
    error: [],
  }
  socket.on('message', (data) => {
    const frame = parseHarnessFrame(String(data))
    if (frame) heard[frame.type]?.push(frame.payload)
  })
  const say = (type: string, payload: object) =>
    socket.send(JSON.stringify(makeHarnessFrame(type, payload)))
  await once(socket, 'open')
  say('client.hello', { protocolVersion: 3 })
  await once(socket, 'message')
  return {
    news: heard['presence.update'],
    bound: heard['host.bind.result'],
    taken: heard['turn.submit.result'],
    refusals: heard.error,
    say,
    atDesk: (action: object) => phone.send('POST', '/api/faults/computer', action),
  }
}

test('a phone reaches and hears the computers of its own account only', async () => {
  const mine = await connect('demo')
  const others = await connect('local')
  for (const [account, text] of [
    [mine, 'My task'],
    [others, 'Their task'],
  ] as const) {
    await account.atDesk({ do: 'rename', sessionId: 'empty', text })
    account.say('host.bind', { deviceId: 'studio' })
    await expect.poll(() => account.bound).toHaveLength(1)
    expect(JSON.stringify(account.bound)).toContain(text)
  }

  await others.atDesk({ do: 'offline', deviceId: 'studio' })
  await mine.atDesk({ do: 'offline', deviceId: 'office' })
  await expect.poll(() => mine.news).toContainEqual({ deviceId: 'office', online: false })
  expect(mine.news).toHaveLength(1)
})

test('a phone that was let in before has to ask anew once the password has changed', async () => {
  const phone = await connect('demo')
  phone.say('host.bind', { deviceId: 'studio' })
  await expect.poll(() => phone.bound).toHaveLength(1)
  await phone.atDesk({ do: 'password', text: 'sesame' })
  phone.say('session.open', { sessionId: 'empty' })
  await expect
    .poll(() => phone.refusals)
    .toMatchObject([{ code: 'host_access_changed' }, { code: 'not_bound' }])
})

test('a reply that goes on reads what it has done before', async () => {
  const endpoint = await startTestEndpoint()
  onTestFinished(() => endpoint.stop())
  const model = { url: endpoint.url, key: '', name: 'model' }
  const withModel = await startTestServer({ model })
  onTestFinished(() => withModel.stop())
  const phone = await connect('demo', withModel)
  phone.say('host.bind', { deviceId: 'studio' })
  await expect.poll(() => phone.bound).toHaveLength(1)

  const submit = (fields: object) =>
    phone.say('turn.submit', { sessionId: 'empty', expectedRevision: 1e9, content: '', ...fields })
  // Some endpoints number the calls of each answer anew.
  const write = (path: string) => {
    const file = JSON.stringify({ path, content: 'Closed' })
    const call = { index: 0, id: 'call_0', function: { name: 'file_write', arguments: file } }
    return streamed([{ tool_calls: [call] }], { finish: 'tool_calls' })
  }
  for (const path of ['hours.txt', 'sign.txt']) {
    endpoint.answers.push(write(path), refused(400, '{}'))
  }
  submit({ content: 'Write down that we are closed' })
  await expect.poll(() => endpoint.requests).toHaveLength(2)
  const [{ assistantMessageId }] = phone.taken as [{ assistantMessageId: string }]
  await expect
    .poll(() => {
      submit({ continueAssistantMessageId: assistantMessageId })
      return JSON.stringify(endpoint.requests[4]) ?? ''
    })
    .toMatch(/Saved hours.txt.+Saved sign.txt/)
})
