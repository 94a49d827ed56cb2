import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage } from '@/foundation/records/chat-records'
import {
  delayAnswers,
  restartTestClient,
  signIn,
  startTestClient,
  type TestClient,
} from '../test-client'
import { signInTo, startTestServer } from '../test-server'

const server = await startTestServer()
const otherDevice = await signInTo(server, { deviceId: 'other' })
let client: TestClient
let sessionId: string
let path: string

beforeEach(async () => {
  client = await startTestClient()
  await signIn(client, server)
  const chat = await client.createSession({ cloudChat: true })
  sessionId = chat.id
  path = `/api/chat/sessions/${chat.serverSessionId}`
})
afterEach(() => client.logout())
afterAll(() => server.stop())

const held = (): ChatMessage[] => client.getSessionSync(sessionId)?.messages ?? []
const elsewhere = (content: string) => otherDevice.send('POST', `${path}/turns`, { content })
const idle = () => expect.poll(() => client.isSessionTurnActive(sessionId)).toBe(false)

test('the chat on screen follows what another device does in it', async () => {
  client.setFocusedCloudSessionId(sessionId)
  await expect.poll(() => client.news.socket.isReady()).toBe(true)
  await elsewhere('Hello from afar')
  await expect
    .poll(held)
    .toMatchObject([{ content: 'Hello from afar' }, { turnOutcome: 'complete' }])
  await otherDevice.send('DELETE', path)
  await expect(client.getSession(sessionId, { forceRefresh: true })).rejects.toThrow('not found')
})

test('a chat that is named after it was opened has its name in the list', async () => {
  await client.getSession(sessionId, { forceRefresh: true })
  await elsewhere('Plans for Sunday')
  await client.registry.ensureFresh(true)
  expect(client.getSessionSync(sessionId)?.title).toBe('Plans for Sunday')
})

test('a reply that runs while the app is closed is taken up at the next start', async () => {
  await client.sendChat({ sessionId, content: '/play ask' })
  await expect.poll(() => held()[1]?.interactions).toHaveLength(1)
  await client.finishWriting()
  client.streams.close(sessionId)

  client = await restartTestClient()
  await expect.poll(() => client.isSessionTurnActive(sessionId)).toBe(true)
  await otherDevice.send('POST', `${path}/ask-user/defer`)
  await idle()
  expect(held()).toMatchObject([{}, { turnOutcome: 'complete' }])
})

test('a long chat opens with its end, and its beginning comes page by page', async () => {
  for (let i = 1; i <= 28; i++) {
    await elsewhere(`Message ${i}`)
    const isOver = async () => {
      const { data } = await otherDevice.send('GET', `${path}/status`)
      return !(data as { activeTurn: unknown }).activeTurn
    }
    while (!(await isOver()));
  }
  const opened = await client.getSession(sessionId)
  expect(opened.messages).toHaveLength(50)
  expect(opened.messageCount).toBe(56)
  const whole = await client.loadOlderMessages(sessionId)
  expect(whole?.messages).toHaveLength(56)
  expect(whole?.messages[0]?.content).toBe('Message 1')
  expect(whole?.hasOlderMessages).toBeUndefined()
  expect(await client.loadOlderMessages(sessionId)).toBeNull()
})

test('a chat that cannot be loaded stays as it is; one that is gone goes', async () => {
  await client.sendChat({ sessionId, content: 'Hello' })
  await idle()
  const fail = (status: number) => server.faults.add({ path, times: 3, status })
  fail(503)
  expect(await client.sync.refresh(sessionId)).toBe('network')
  expect(held()).toHaveLength(2)
  fail(410)
  expect(await client.sync.refresh(sessionId)).toBe('gone')
  expect(client.getSessionSync(sessionId)).toBeNull()
})

test('who opens a chat that is not on the device, or tries again, is asked to sign in where that has expired', async () => {
  const asked = vi.fn()
  client.onAuthFailure(asked)
  const body = { code: 'AUTH_EXPIRED', error: 'Sign in again' }
  server.faults.add({ path, status: 401, body, times: Number.POSITIVE_INFINITY })
  for (const forceRefresh of [false, true]) {
    asked.mockClear()
    await expect(client.getSession(sessionId, { forceRefresh })).rejects.toThrow('Failed to load')
    expect(asked).toHaveBeenCalledExactlyOnceWith({ code: body.code, message: body.error })
  }
  server.faults.clear()
})

test('what could not be sent outlives its chat, which another device deletes', async () => {
  server.faults.add({ path: `${path}/turns`, status: 500 })
  await expect(client.sendChat({ sessionId, content: 'Remember this' })).rejects.toThrow()
  await otherDevice.send('DELETE', path)
  expect(await client.sync.refresh(sessionId)).toBe('gone')
  const saved = vi.fn()
  client.onUnsentWords(saved)
  const words = { chatTitle: 'New Chat', text: 'Remember this', images: [] }
  expect(saved).toHaveBeenCalledExactlyOnceWith(words)
})

test('an answer from before a message was sent does not take the message back', async () => {
  await client.pollCloudSession(sessionId)
  delayAnswers(`${path}/changes`, () => 200)
  const opening = client.sync.refresh(sessionId)
  const shown: unknown[] = []
  client.onSessionUpdated(({ messages }) => shown.push(messages.length))
  const ended = vi.fn()
  client.onChatStream(({ type }) => type === 'done' && ended())
  await client.sendChat({ sessionId, content: '/play ask' })
  await opening
  expect(new Set(shown)).toEqual(new Set([2]))
  expect(ended).not.toHaveBeenCalled()
})

test('a chat that was deleted offline comes back when the user has written in it elsewhere since', async () => {
  server.faults.add({ path, method: 'DELETE', status: 503 })
  await client.deleteSession(sessionId)
  await elsewhere('Still needed')
  await client.registry.ensureFresh(true)
  const { sessions } = await client.getAgentBootstrap()
  expect(sessions).toContainEqual(expect.objectContaining({ title: 'Still needed' }))
})
