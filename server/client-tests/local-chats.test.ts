import { setTimeout as delay } from 'node:timers/promises'
import {
  afterAll,
  afterEach,
  beforeAll,
  beforeEach,
  expect,
  onTestFinished,
  test,
  vi,
} from 'vitest'
import type { ChatMessage, ChatStreamEvent } from '@/foundation/records/chat-records'
import { signIn, startTestClient, type TestClient } from '../test-client'
import { startTestServer } from '../test-server'

const MODEL = '/api/llm/v1/chat/completions'
const PATIENTLY = { timeout: 25_000 }

const server = await startTestServer({ modelPace: 0.01 })
let client: TestClient
let events: ChatStreamEvent[]

beforeAll(async () => {
  for (const level of ['debug', 'info', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  client = await startTestClient()
  await signIn(client, server)
  await client.setChatSettings({ generateTitles: false, freeChatDefault: false })
  client.onChatStream((event) => events.push(event))
})
afterAll(() => server.stop())

beforeEach(() => {
  events = []
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const newChat = async () => (await client.createSession({ cloudChat: false })).id

const messagesOf = (sessionId: string) => client.getSessionSync(sessionId)?.messages ?? []
const lastReply = (sessionId: string) => messagesOf(sessionId).at(-1) as ChatMessage

const whenIdle = (sessionId: string) =>
  expect.poll(() => client.isSessionTurnActive(sessionId), PATIENTLY).toBe(false)

/** How the turns of a chat ended. */
const endings = (sessionId: string) =>
  events
    .filter((event) => event.sessionId === sessionId)
    .map((event) => event.type)
    .filter((type) => ['done', 'stopped', 'error'].includes(type))

const textOf = (messageId: string) =>
  events.map((e) => (e.type === 'delta' && e.messageId === messageId ? e.delta : '')).join('')

test('the agent writes a note once the user permits it', async () => {
  onTestFinished(() => client.vaultDelete('notes/trip-report.md').then(() => undefined))
  const sessionId = await newChat()
  const asked = new Promise<string>((resolve) => {
    const stop = client.onPermissionRequest(({ id, path }) => {
      stop()
      resolve(path)
      void client.respondToPermission(id, 'allow')
    })
  })
  const { assistantMessageId, session } = await client.sendChat({
    sessionId,
    content: '/play note',
  })
  expect(client.isSessionTurnActive(sessionId)).toBe(true)
  expect(session.title).toBe('/play note')

  expect(await asked).toBe('notes/trip-report.md')
  await whenIdle(sessionId)
  expect((await client.vaultRead('notes/trip-report.md')).content).toContain('# Trip report')
  const reply = lastReply(sessionId)
  expect(reply).toMatchObject({
    id: assistantMessageId,
    content: 'Saved as a note: [[notes/trip-report.md|Trip report]]',
    turnOutcome: 'complete',
    toolExecutions: [{ toolName: 'kb.write', status: 'success' }],
  })
  expect(textOf(reply.id)).toBe(reply.content)
  expect(endings(sessionId)).toEqual(['done'])

  // The agent would write the same again, over what the user has made of it, and so would that of another chat.
  await client.vaultWrite('notes/trip-report.md', '# My trip')
  for (const chatId of [sessionId, await newChat()]) {
    await client.sendChat({ sessionId: chatId, content: '/play note' })
    await whenIdle(chatId)
    expect((await client.vaultRead('notes/trip-report.md')).content).toBe('# My trip')
    expect(lastReply(chatId).toolExecutions).toMatchObject([{ status: 'error' }])
    expect(lastReply(chatId).content).toContain('You have this note already.')
  }
})

test('two chats stream at once, and stopping one leaves the other alone', async () => {
  const [stopped, finished] = [await newChat(), await newChat()]
  await client.sendChat({ sessionId: stopped, content: '/play long 500' })
  await client.sendChat({ sessionId: finished, content: '/play long 3' })
  await expect.poll(() => lastReply(stopped).content.length).toBeGreaterThan(100)
  await client.stopChat({ sessionId: stopped, reason: 'interrupted' })
  await whenIdle(stopped)
  await whenIdle(finished)

  expect(lastReply(stopped)).toMatchObject({ turnOutcome: 'interrupted', finishTime: /./ })
  expect(events.filter((event) => event.type === 'stopped')).toMatchObject([
    { sessionId: stopped, turnOutcome: 'interrupted' },
  ])
  expect(lastReply(finished).turnOutcome).toBe('complete')
  expect(lastReply(finished).content).toContain('**3.**')
})

/** The reply has failed, told once; the question is still there, and the next one is answered. */
async function expectOneFailure(sessionId: string, streamErrorCode: string): Promise<void> {
  await whenIdle(sessionId)
  const [question, reply] = messagesOf(sessionId)
  expect(question?.content).toMatch(/^Hello|^\/play error/)
  expect(reply).toMatchObject({ turnOutcome: 'error', streamErrorCode })
  expect(reply?.streamError).toMatch(/^[A-Z][^<]+$/)
  expect(endings(sessionId)).toEqual(['error'])

  const { assistantMessageId } = await client.sendChat({ sessionId, content: 'Again' })
  const next = () => messagesOf(sessionId).find(({ id }) => id === assistantMessageId)
  await expect.poll(() => next()?.turnOutcome, PATIENTLY).toBe('complete')
}

test.each([
  ['a web page', { status: 200, body: '<html>Sign in</html>' }, 'network'],
  ['the page of a proxy', { status: 502, body: '<html>Bad gateway</html>' }, 'provider_http'],
  ['half a line', { dropAfterBytes: 400 }, 'network'],
])('a model that answers with %s fails the reply', async (_, fault, code) => {
  const sessionId = await newChat()
  server.faults.add({ path: MODEL, ...fault })
  await client.sendChat({ sessionId, content: 'Hello' })
  await expectOneFailure(sessionId, code)
})

test.each([
  ['in the middle of its answer', '/play error', 'unknown'],
  ['at once', '/play error credit', 'credit_budget_exceeded'],
])('a model that reports an error %s fails the reply', async (_, content, code) => {
  const sessionId = await newChat()
  await client.sendChat({ sessionId, content })
  await expectOneFailure(sessionId, code)
})

test('a model that says nothing for two minutes fails the reply', async () => {
  const sessionId = await newChat()
  server.faults.add({ path: MODEL, delayMs: 3000 })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const request = vi.spyOn(globalThis, 'fetch')
  await client.sendChat({ sessionId, content: 'Hello' })
  // From then on, the time counts.
  await expect.poll(() => request.mock.calls.join()).toContain(MODEL)
  vi.advanceTimersByTime(119_000)
  expect(client.isSessionTurnActive(sessionId)).toBe(true)
  vi.advanceTimersByTime(1_000)
  vi.useRealTimers()
  await expectOneFailure(sessionId, 'network')
})

test('a turn that waited while the app was away is over, whatever its question is answered', async () => {
  const sessionId = await newChat()
  const question = new Promise<string>((resolve) => {
    const stop = client.onPermissionRequest(({ id }) => {
      stop()
      resolve(id)
    })
  })
  const { assistantMessageId } = await client.sendChat({ sessionId, content: '/play note' })
  const questionId = await question
  const notesBefore = await client.vaultList()
  client.background.leave()
  await client.background.comeBack()
  expect(lastReply(sessionId)).toMatchObject({
    turnOutcome: 'stopped',
    toolExecutions: [{ status: 'error', error: 'Interrupted when app went to background.' }],
  })
  expect(client.shouldSuggestCloudChat()).toBe(true)

  await client.sendChat({ sessionId, content: '/play long 3' })
  await client.respondToPermission(questionId, 'allow')
  expect(client.isSessionTurnActive(sessionId)).toBe(true)
  await whenIdle(sessionId)
  expect(lastReply(sessionId).turnOutcome).toBe('complete')
  expect(endings(sessionId)).toEqual(['stopped', 'done'])
  expect(events).toContainEqual({ type: 'stopped', sessionId, messageId: assistantMessageId })
  expect(await client.vaultList()).toEqual(notesBefore)
})

test('what waits for a reply that the phone cut off is answered when the app returns', async () => {
  const sessionId = await newChat()
  await client.setSessionFreeChat(sessionId, true)
  await client.sendChat({ sessionId, content: '/play long 500' })
  await expect.poll(() => lastReply(sessionId).content).toContain('**1.**')
  await client.insertFreeChatMessage({ sessionId, content: '/play math' })
  client.background.leave()
  await client.background.comeBack()
  await expect.poll(() => endings(sessionId), PATIENTLY).toEqual(['stopped', 'done'])
  expect(lastReply(sessionId).content).toContain('A loan of')
})

test('without free chat, a look at an old chat sets no agent to work', async () => {
  const sessionId = await newChat()
  const chat = client.chats.require(sessionId)
  chat.messages = [
    { id: 'a', role: 'user', content: 'Remind me in five minutes', createdAt: '' },
    {
      ...{ id: 'r', role: 'assistant', content: '', createdAt: '' },
      ...{ replyToMessageIds: ['a'], turnOutcome: 'interrupted' },
    },
  ]
  await client.getSession(sessionId)
  // An agent would begin now.
  await delay(100)
  expect(messagesOf(sessionId)).toHaveLength(2)
})

test('a reply asked for while the app returns goes on', async () => {
  const sessionId = await newChat()
  await client.sendChat({ sessionId, content: '/play long 3' })
  client.background.leave()
  vi.spyOn(client.registry, 'resumeTurns').mockImplementationOnce(async () => {
    await client.stopChat({ sessionId })
    await whenIdle(sessionId)
    await client.sendChat({ sessionId, content: '/play long 3' })
  })
  await client.background.comeBack()
  await whenIdle(sessionId)
  expect(lastReply(sessionId).turnOutcome).toBe('complete')
})

test('messages written during a reply are answered one by one', async () => {
  const sessionId = await newChat()
  await client.setSessionFreeChat(sessionId, true)
  await client.sendChat({ sessionId, content: '/play long 3' })
  await client.insertFreeChatMessage({ sessionId, content: '/play math' })
  await client.insertFreeChatMessage({ sessionId, content: '/play think' })
  await expect.poll(() => endings(sessionId), PATIENTLY).toEqual(['done', 'done', 'done'])

  const messages = messagesOf(sessionId)
  const questions = messages.filter((message) => message.role === 'user')
  const replies = messages.filter((message) => message.role === 'assistant')
  expect(replies.map((reply) => reply.replyToMessageIds)).toEqual(questions.map(({ id }) => [id]))
  expect(replies[1]?.content).toContain('A loan of')
  expect(replies[2]?.content).toContain('Done thinking')
})

test('a stopped reply goes on where it ended', async () => {
  const sessionId = await newChat()
  const { assistantMessageId } = await client.sendChat({ sessionId, content: '/play cut' })
  await whenIdle(sessionId)
  const before = lastReply(sessionId).content
  expect(before).toContain('Output token limit reached')

  await client.continueChat({ sessionId, assistantMessageId })
  await whenIdle(sessionId)
  const { id, content, turnOutcome } = lastReply(sessionId)
  expect(id).toBe(assistantMessageId)
  expect(turnOutcome).toBe('complete')
  expect(content).toMatch(/^The path follows .* far below\.At the top/s)
  await expect(client.continueChat({ sessionId, assistantMessageId })).rejects.toThrow(
    'This response cannot be continued.',
  )
})

test('signing out ends the turns, and leaves the chat and its text to their owner', async () => {
  const sessionId = await newChat()
  const asked = new Promise((resolve) => client.onPermissionRequest(resolve))
  await client.sendChat({ sessionId, content: '/play note' })
  await asked
  await client.logout()
  expect(endings(sessionId)).toEqual(['stopped'])
  expect((await client.getPermissionSummary()).pendingRequests).toEqual([])

  await signIn(client, server, 'local')
  expect(client.getSessionSync(sessionId)).toBeNull()
  expect(await client.vaultList()).toEqual([])
  await signIn(client, server)
  expect(messagesOf(sessionId)).toMatchObject([
    { content: '/play note' },
    { turnOutcome: 'stopped', toolExecutions: [{ status: 'error' }] },
  ])
})
