import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { get, type IncomingMessage, request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { OrbelServer } from './orbel-server'
import { signInTo, startTestServer } from './test-server'

const stateFolder = mkdtempSync(join(tmpdir(), 'orbel-state-'))
let server: OrbelServer
beforeAll(async () => {
  server = await startTestServer({ stateFolder })
})
afterAll(async () => {
  await server.stop()
  rmSync(stateFolder, { recursive: true })
})

test('a sign-in outlives a restart', async () => {
  const { accessToken } = await signInTo(server)
  await server.stop()
  server = await startTestServer({ stateFolder })
  const me = await fetch(`${server.url}/api/client/me`, {
    headers: { authorization: `Bearer ${accessToken}` },
  })
  expect(me.status).toBe(200)
})

test('the demo accounts take the password of the newest start', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'orbel-state-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  await (await startTestServer({ stateFolder: folder, demoPassword: 'of yesterday' })).stop()
  const restarted = await startTestServer({ stateFolder: folder })
  onTestFinished(restarted.stop)
  expect((await signInTo(restarted)).accessToken).toBeTruthy()
})

test('only known paths ask for a sign-in', async () => {
  const known = await fetch(`${server.url}/api/client/me`)
  expect([known.status, (await known.json()).code]).toEqual([401, 'AUTH_MISSING'])
  const unknown = await fetch(`${server.url}/api/client/nothing`)
  expect([unknown.status, (await unknown.json()).error]).toEqual([
    404,
    expect.stringMatching(/not found/i),
  ])
})

test.each([
  ['localhost:8787', 200],
  ['phone.localhost', 200],
  ['192.168.1.20:8787', 200],
  ['[::1]:8787', 200],
  ['orbel.example', 403],
  ['localhost.example:8787', 403],
])('called %s, the server answers with status %i', async (host, status) => {
  const answer = await new Promise<IncomingMessage>((resolve) =>
    get(`${server.url}/api/health`, { headers: { host } }, resolve),
  )
  answer.resume()
  expect(answer.statusCode).toBe(status)
})

test('no connection is used twice, so no browser sends a message again by itself', async () => {
  const { accessToken, send } = await signInTo(server)
  const { data: chat } = await send('POST', '/api/chat/sessions', {})
  const path = `/api/chat/sessions/${(chat as { id: string }).id}/turns`
  const { data: turn } = await send('POST', path, { content: 'hello' })
  const stream = `/api/chat/turns/${(turn as { turnId: string }).turnId}/events`
  for (const asked of [path, stream, '/api/health', '/api/nothing', '/terms']) {
    const answer = await fetch(server.url + asked, {
      headers: { authorization: `Bearer ${accessToken}` },
    })
    await answer.body?.cancel()
    expect([asked, answer.headers.get('connection')]).toEqual([asked, 'close'])
  }
})

test('a socket with an odd address is refused, and the server goes on', async () => {
  const socket = new WebSocket(`${server.url.replace('http', 'ws')}//`)
  const [refusal] = await once(socket, 'error')
  expect(refusal.message).toContain('404')
  expect((await fetch(`${server.url}/api/health`)).status).toBe(200)
})

test('faults hit as many requests as asked, then the route answers again', async () => {
  const { send } = await signInTo(server)
  server.faults.add({ path: '/api/client/me', status: 503, body: { error: 'busy' }, times: 2 })
  const answers = []
  for (let i = 0; i < 3; i++) answers.push((await send('GET', '/api/client/me')).status)
  expect(answers).toEqual([503, 503, 200])
  for (const dropAfterBytes of [0, 1]) {
    server.faults.add({ path: '/api/client/me', dropAfterBytes })
    await expect(send('GET', '/api/client/me')).rejects.toThrow(/terminated|fetch failed/)
  }
})

test('a request that its client cuts short is not reported as a fault', async () => {
  const report = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => report.mockRestore())
  const half = request(`${server.url}/api/client/login`, {
    method: 'POST',
    headers: { 'content-length': 100 },
  })
  half.on('error', () => {})
  half.write('{"username":')
  await setTimeout(50)
  half.destroy()
  await setTimeout(50)
  expect(report).not.toHaveBeenCalled()
})

test('a broken state file is named and left alone', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'orbel-state-'))
  writeFileSync(join(folder, 'accounts.json'), '[{')
  await expect(startTestServer({ stateFolder: folder })).rejects.toThrow(/accounts\.json/)
  rmSync(folder, { recursive: true })
})
