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
import type { ChatMessage, ChatSession, ChatStreamEvent } from '@/foundation/records/chat-records'
import { getHost } from '@/platform/host'
import { sessionsFilePath } from '@/vault/accounts/account-storage-layout'
import {
  restartTestClient,
  sendTwice,
  shortenWaits,
  signIn,
  startTestClient,
  type TestClient,
} from '../test-client'
import { signInTo, startTestServer } from '../test-server'

const server = await startTestServer()
const otherDevice = await signInTo(server, { deviceId: 'other' })
let client: TestClient
let chatId: string
let path: string
let events: ChatStreamEvent[]
let stopListening: () => void

beforeAll(async () => {
  client = await startTestClient()
  await signIn(client, server)
})
beforeEach(async () => {
  const { id, serverSessionId } = await client.createSession({ cloudChat: true })
  chatId = id
  path = `/api/chat/sessions/${serverSessionId}`
  events = []
  stopListening = client.onChatStream((event) => events.push(event))
})
afterEach(async () => {
  vi.restoreAllMocks()
  stopListening()
  await client.deleteSession(chatId)
})
afterAll(async () => {
  await client.logout()
  await server.stop()
})

const send = (content: string) => client.sendChat({ sessionId: chatId, content })
const held = (): ChatMessage[] => client.getSessionSync(chatId)?.messages ?? []
const told = (type: ChatStreamEvent['type']) => events.filter((event) => event.type === type)
const idle = () => expect.poll(() => client.isSessionTurnActive(chatId)).toBe(false)

async function onServer(): Promise<ChatMessage[]> {
  const { data } = await otherDevice.send('GET', path)
  return (data as { messages: ChatMessage[] }).messages
}

test('a message is shown at once, and its reply streams in under the ids of the server', async () => {
  const deliveries: unknown[] = []
  const stop = client.onSessionUpdated(({ messages }) =>
    deliveries.push(messages[0]?.clientDelivery),
  )
  const { assistantMessageId, streamId } = await send('Hello')
  await idle()
  stop()
  expect([deliveries[0], deliveries.at(-1)]).toEqual(['sending', undefined])
  const [preparingHere, preparingThere] = told('session-preparing')
  expect(preparingHere?.messageId).toBe(preparingHere?.streamId)
  expect(preparingThere).toMatchObject({ messageId: assistantMessageId, streamId })
  expect(told('done')).toMatchObject([{ turnOutcome: 'complete', consumedCredits: 0.5 }])
  const messages = await onServer()
  expect(held().map(({ id, content }) => [id, content])).toEqual(
    messages.map(({ id, content }) => [id, content]),
  )
})

test('a reply that failed before the app could look says why', async () => {
  await send('/play error quota')
  await idle()
  const failure = { streamErrorCode: 'model_provider_quota' }
  expect(told('error')).toMatchObject([failure])
  expect(held()[1]).toMatchObject({ ...failure, turnOutcome: 'error' })
})

test('a reply is followed though its chat could not be loaded once the server had the message', async () => {
  server.faults.add({ path, method: 'GET', status: 503 })
  await send('Hello')
  expect(client.isSessionTurnActive(chatId)).toBe(true)
  await idle()
  expect(told('send-failed')).toEqual([])
  expect(held()).toMatchObject([{ content: 'Hello' }, { turnOutcome: 'complete' }])
  await client.pollCloudSession(chatId)
  expect(held().map(({ ordinal }) => ordinal)).toEqual([1, 2])
})

test('a failed reply still says why when the chat is opened again', async () => {
  await send('/play error')
  await idle()
  await client.getSession(chatId, { forceRefresh: true })
  expect(held().at(-1)).toMatchObject({
    ordinal: expect.any(Number),
    turnOutcome: 'error',
    streamError: 'The scripted model failed, as you asked.',
  })
})

test('a reply in several messages, written before the app could look, is told once', async () => {
  await client.setSessionChatPrefs(chatId, { responseMode: 'high-responsiveness' })
  await send('/play tools')
  await idle()
  const texts = (messages: ChatMessage[]) => messages.map(({ id, content }) => [id, content])
  expect(held()).toHaveLength(3)
  expect(texts(held())).toEqual(texts(await onServer()))
})

test('an edited message takes the place of what followed it', async () => {
  await send('Helo')
  await idle()
  await send('More')
  await idle()
  const edited = { sessionId: chatId, content: 'Hello' }
  await client.sendChat(edited, { rewindFromMessageId: held()[0]?.id })
  await idle()
  expect(held().map(({ id }) => id)).toEqual((await onServer()).map(({ id }) => id))
  expect(held()).toMatchObject([{ content: 'Hello' }, { turnOutcome: 'complete' }])
})

test.each([
  [
    'whose answer was lost on the way',
    () => server.faults.add({ path: `${path}/turns`, dropAfterBytes: 0 }),
  ],
  ['that the browser sends twice', () => sendTwice(`${path}/turns`)],
])('an edited message %s counts as sent', async (_, goWrong) => {
  await send('Helo')
  await idle()
  goWrong()
  const edited = { sessionId: chatId, content: '/play ask' }
  const { assistantMessageId } = await client.sendChat(edited, {
    rewindFromMessageId: held()[0]?.id,
  })
  expect(held()).toMatchObject([{ content: '/play ask' }, { id: assistantMessageId }])
  expect(client.isSessionTurnActive(chatId)).toBe(true)
})

test.each([true, false])(
  'a message that the browser sends twice is taken once, where free chat is %s',
  async (freeChat) => {
    await otherDevice.send('PATCH', path, { freeChat })
    sendTwice(`${path}/turns`)
    await send('/play ask')
    expect(await onServer()).toMatchObject([{ content: '/play ask' }, { role: 'assistant' }])
    expect(held().map(({ id }) => id)).toEqual((await onServer()).map(({ id }) => id))
    await expect.poll(() => held()[1]?.interactions).toHaveLength(1)
    expect(client.isSessionTurnActive(chatId)).toBe(true)
  },
)

test('a message waits until the account has room for another reply', async () => {
  const body = { error: 'Too many replies are running', code: 'TURN_CONCURRENT_LIMIT' }
  server.faults.add({ path: `${path}/turns`, status: 429, body, times: Number.POSITIVE_INFINITY })
  onTestFinished(() => server.faults.clear())
  const stopped = send('Never mind')
  await expect.poll(() => told('turn-slot-wait')).toMatchObject([{ content: 'Never mind' }])
  await client.stopChat({ sessionId: chatId })
  await expect(stopped).rejects.toMatchObject({ name: 'CloudChatCancelledError' })
  expect(told('stopped')).toHaveLength(1)
  expect([held(), await onServer()]).toEqual([[], []])

  const waitAgain = shortenWaits(5000, 0)
  const waiting = send('Hello')
  await expect.poll(() => told('turn-slot-wait')).toHaveLength(2)
  server.faults.clear()
  await waiting
  waitAgain()
  await idle()
  expect(told('turn-slot-wait')).toHaveLength(2)
  expect(await onServer()).toHaveLength(2)
})

test.each([
  ['before the server has answered', '/turns', () => held().length === 2],
  ['once the server has it', '/changes', () => held()[0]?.clientDelivery === undefined],
])('a message stopped %s stays in the chat, without its reply', async (_, slow, isTheMoment) => {
  await client.pollCloudSession(chatId)
  server.faults.add({ path: path + slow, delayMs: 300 })
  const sending = send('/play ask')
  await expect.poll(() => held().length > 0 && isTheMoment()).toBe(true)
  await client.stopChat({ sessionId: chatId })
  await sending
  expect(client.isSessionTurnActive(chatId)).toBe(false)
  expect(told('stopped')).toHaveLength(1)
  await expect.poll(onServer).toMatchObject([{}, { turnOutcome: 'stopped' }])
  await expect.poll(held).toMatchObject([{ content: '/play ask' }, { turnOutcome: 'stopped' }])
})

test('a message stopped before the server refuses it goes back to its sender', async () => {
  server.faults.add({ path: `${path}/turns`, delayMs: 200, status: 422, body: { error: 'No' } })
  const sending = send('Hello')
  await expect.poll(held).toHaveLength(2)
  await client.stopChat({ sessionId: chatId })
  await expect(sending).rejects.toMatchObject({ name: 'CloudChatCancelledError' })
  expect(held()).toEqual([])
})

test('a message stopped without an answer of the server can be sent again', async () => {
  shortenWaits(5000, 20)
  server.faults.add({ path: `${path}/turns`, delayMs: 500, status: 503 })
  const sending = send('Hello')
  await expect.poll(held).toHaveLength(2)
  await client.stopChat({ sessionId: chatId })
  await expect(sending).rejects.toMatchObject({ name: 'CloudChatSendFailedError' })
  expect(held()).toMatchObject([{ content: 'Hello', clientDelivery: 'failed' }])
})

test('a message becomes part of a free chat in which a reply already runs', async () => {
  await otherDevice.send('PATCH', path, { freeChat: true })
  await otherDevice.send('POST', `${path}/turns`, { content: '/play ask' })
  const { assistantMessageId } = await send('And the weather?')
  expect(assistantMessageId).toBe('')
  expect(told('done')).toMatchObject([{ turnOutcome: 'interrupted' }])
  const inserted = { content: 'And the weather?', origin: 'free-chat-insert' }
  expect(held()).toContainEqual(expect.objectContaining(inserted))
  expect(client.getSessionSync(chatId)?.freeChat).toBe(true)
})

test('a message that a free chat took unheard is not given back', async () => {
  await otherDevice.send('PATCH', path, { freeChat: true })
  await send('/play ask')
  server.faults.add({ path: `${path}/free-chat/insert`, dropAfterBytes: 0 })
  await client.insertFreeChatMessage({ sessionId: chatId, content: ' And the weather? ' })
  expect(held()).toContainEqual(expect.objectContaining({ content: 'And the weather?' }))
})

test('a message with more images than the server takes leaves nothing behind', async () => {
  const body = { error: 'Fewer', code: 'TOO_MANY_IMAGES', maxImages: 2 }
  server.faults.add({ path: `${path}/turns`, status: 400, body })
  await expect(send('Look')).rejects.toMatchObject({ code: 'TOO_MANY_IMAGES', maxImages: 2 })
  expect(held()).toEqual([])
  expect(told('stopped')).toHaveLength(1)
})

test('a message that the server refuses for an old sign-in tells so at once', async () => {
  const onAuthFailure = vi.fn()
  const stop = client.onAuthFailure(onAuthFailure)
  const body = { error: 'Sign in again', code: 'AUTH_EXPIRED' }
  const expired = { code: 'AUTH_EXPIRED' }
  server.faults.add({ path: `${path}/turns`, status: 401, body })
  await expect(send('Hello')).rejects.toThrow('Sign in again')
  expect(onAuthFailure).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(expired))

  await send('/play ask')
  server.faults.add({ path: `${path}/free-chat/insert`, status: 401, body })
  const written = client.insertFreeChatMessage({ sessionId: chatId, content: 'Hello' })
  await expect(written).rejects.toThrow('Sign in again')
  expect(onAuthFailure).toHaveBeenCalledTimes(2)
  stop()
})

test('a message that could not be sent outlives the app, and can be sent again or deleted', async () => {
  const fail = () =>
    server.faults.add({ path: `${path}/turns`, status: 500, body: { error: 'Oh' } })
  fail()
  await expect(send('First')).rejects.toMatchObject({
    name: 'CloudChatSendFailedError',
    message: 'Oh',
  })
  expect(told('send-failed')).toMatchObject([{ messageId: held()[0]?.id, error: 'Oh' }])
  fail()
  await expect(send('Second')).rejects.toThrow('Oh')
  await client.finishWriting()
  client = await restartTestClient()
  await client.chats.whenLoaded()
  stopListening = client.onChatStream((event) => events.push(event))
  expect(held()).toMatchObject([{ clientDelivery: 'failed' }, { clientDelivery: 'failed' }])

  const [first, second] = held()
  const body = { error: 'Insert it', code: 'USE_FREE_CHAT_INSERT' }
  server.faults.add({ path: `${path}/turns`, status: 409, body })
  server.faults.add({ path: `${path}/free-chat/insert`, status: 500, body: { error: 'No' } })
  await expect(client.resendFailedSend(chatId, first!.id)).rejects.toThrow('No')
  const again = { content: 'First', clientDelivery: 'failed' }
  expect(held()).toMatchObject([{ id: second!.id }, again])
  await client.resendFailedSend(chatId, held()[1]!.id)
  await idle()
  await client.deleteFailedSend(chatId, second!.id)
  expect(held().map(({ content }) => content)).toEqual(
    (await onServer()).map(({ content }) => content),
  )
})

test('an unsent message is not taken for all of a chat whose history memory has given back', async () => {
  await send('Hello')
  await idle()
  server.faults.add({ path: `${path}/turns`, status: 500, body: { error: 'Oh' } })
  await expect(send('Unsent')).rejects.toThrow('Oh')
  client.releaseMemoryPressure('manual')
  expect(held()).toMatchObject([{ content: 'Unsent' }])

  server.faults.add({ path: '/api/chat/sessions', method: 'GET', times: 100, status: 503 })
  await expect(client.getSession(chatId)).rejects.toMatchObject({ status: 0 })
  server.faults.clear()
  expect((await client.getSession(chatId)).messages).toMatchObject([{}, {}, { content: 'Unsent' }])
})

test('a message whose answer was lost on the way is not sent twice', async () => {
  server.faults.add({ path: `${path}/turns`, dropAfterBytes: 0 })
  const failure = { name: 'CloudChatSendFailedError' }
  await expect(send('/play ask')).rejects.toMatchObject(failure)
  // While the server can't say whether it has the message, nobody knows.
  server.faults.add({ path, method: 'GET', times: 2, status: 503 })
  await expect(client.resendFailedSend(chatId, held()[0]!.id)).rejects.toMatchObject(failure)
  server.faults.clear()
  const { assistantMessageId } = await client.resendFailedSend(chatId, held()[0]!.id)
  expect(held()).toMatchObject([{ content: '/play ask' }, { id: assistantMessageId }])
  expect(client.isSessionTurnActive(chatId)).toBe(true)
  expect(await onServer()).toHaveLength(2)
})

test('nor is it sent twice when the user sends it again while the next one is on its way', async () => {
  server.faults.add({ path: `${path}/turns`, dropAfterBytes: 0 })
  await expect(send('Hello')).rejects.toMatchObject({ name: 'CloudChatSendFailedError' })
  server.faults.add({ path: `${path}/turns`, delayMs: 300 })
  const next = send('And tea?')
  await client.resendFailedSend(chatId, held()[0]!.id)
  await next
  await idle()
  const said = (await onServer()).filter(({ role }) => role === 'user')
  expect(said.map(({ content }) => content)).toEqual(['Hello', 'And tea?'])
})

test('what the user did is in the file at once, though a long file rests between writes', async () => {
  const { files } = getHost()
  const stored = async (): Promise<ChatSession | undefined> => {
    const chats = await files.readText(sessionsFilePath(client.account.profileId))
    return JSON.parse(chats).find(({ id }: ChatSession) => id === chatId)
  }
  // Each write takes so long that the next one is to wait ten seconds: here, without end.
  shortenWaits(10_000, 600_000)
  let time = Date.now()
  vi.spyOn(Date, 'now').mockImplementation(() => time)
  const { write } = files
  vi.spyOn(files, 'write').mockImplementation(async (...file) => {
    time += 5000
    await write(...file)
  })

  await send('/play ask')
  await expect
    .poll(async () => (await stored())?.messages)
    .toMatchObject([{ id: held()[0]?.id }, {}])
  expect((await stored())?.messages[0]?.clientDelivery).toBeUndefined()
  server.faults.add({ path: '/api/chat/turns/', method: 'POST', status: 503 })
  await client.stopChat({ sessionId: chatId })
  await expect.poll(async () => (await stored())?.activeCloudTurn?.isStopped).toBe(true)
})

test('a reply stopped without a connection ends on the server as soon as that answers', async () => {
  shortenWaits(2000, 50)
  await send('/play ask')
  await expect.poll(() => held()[1]?.interactions).toHaveLength(1)
  server.faults.add({ path: '/api/chat/turns/', method: 'POST', times: 2, status: 503 })
  await client.stopChat({ sessionId: chatId })
  expect(client.isSessionTurnActive(chatId)).toBe(false)
  expect(told('stopped')).toHaveLength(1)
  await client.pollCloudSession(chatId)
  expect(client.isSessionTurnActive(chatId)).toBe(false)

  await expect.poll(async () => (await onServer())[1]?.turnOutcome).toBe('stopped')
  await expect.poll(() => held()[1]?.turnOutcome).toBe('stopped')
  expect(told('done')).toEqual([])
})

test.each([
  { responseMode: 'high-responsiveness' },
  { narrationPolicy: 'discard-short' },
  { narrationPolicy: 'accumulate' },
])('a reply streams into the very messages that the server holds, with %j', async (prefs) => {
  await otherDevice.send('PATCH', path, prefs)
  await send('/play tools')
  await idle()
  const shown = (messages: ChatMessage[]) =>
    messages.map(
      ({ id, content, turnOutcome, logicalTurnId, chunkIndex, toolExecutions = [] }) => ({
        ...{ id, content, turnOutcome, logicalTurnId, chunkIndex },
        tools: toolExecutions.map((tool) => [tool.id, tool.status, tool.summary]),
      }),
    )
  const streamed = shown(held())
  expect(streamed).toHaveLength(prefs.responseMode ? 3 : 2)
  expect(streamed.at(-1)?.tools).toHaveLength(3)
  expect(streamed).toEqual(shown(await onServer()))
})
