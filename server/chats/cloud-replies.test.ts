import type { ServerResponse } from 'node:http'
import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import {
  createCloudSession,
  getCloudSession,
  listCloudArtifacts,
  patchCloudSession,
  postPackComments,
  postSessionRewind,
} from '@/api/chat/cloud-sessions'
import {
  answerChatInteraction,
  cancelCloudTurn,
  postAskUserDefer,
  postFreeChatInsert,
  submitCloudTurn,
} from '@/api/chat/cloud-turns'
import { postCloudOrbel } from '@/api/orbels/cloud-orbels'
import { streamCloudTurnEvents } from '@/api/turn-events/stream'
import type { EngineTurnEvent } from '@/api/turn-events/turn-events'
import { calling, startTestEndpoint, streamed } from '../model/test-endpoint'
import { type SignedInDevice, signInTo, startTestServer } from '../test-server'
import { converse, followTurn, say, signInWithEndpoint } from './test-device'

const server = await startTestServer()
const device = await signInTo(server)
afterAll(() => server.stop())

const messagesOf = async (chatId: string) => (await getCloudSession(device, chatId)).messages
const textOf = (events: { type: string; delta?: unknown }[]) =>
  events.map(({ delta }) => delta ?? '').join('')

test('the events of a reply add up to its message, from wherever they are taken up', async () => {
  const balance = async () =>
    ((await device.send('GET', '/api/client/me')).data as { credit: { total: number } }).credit
      .total
  const before = await balance()
  const { chatId, turn, events } = await converse(device, '/play think')
  expect(await balance()).toBe(before - 0.5)
  const [, reply] = await messagesOf(chatId)
  expect(reply).toMatchObject({ turnOutcome: 'complete', consumedCredits: 0.5 })
  expect(textOf(events)).toBe(reply?.content)
  expect(reply?.content).toMatch(/^<think>.+<\/think>.+/s)
  const half = Math.floor(events.length / 2)
  const rest = await followTurn(device, turn.turnId, { afterSeq: half })
  expect(rest).toEqual(events.slice(half))
})

test('a stream that breaks can be taken up where it broke', async () => {
  const { chatId, turn } = await say(device, '/play markdown')
  await followTurn(device, turn.turnId)
  const received: EngineTurnEvent[] = []
  let breaks = 0
  while (received.at(-1)?.type !== 'done') {
    server.faults.add({ path: '/api/chat/turns/', dropAfterBytes: 5000 })
    await new Promise((resolve) => {
      const afterSeq = received.at(-1)?.seq ?? 0
      const onEvent = (event: EngineTurnEvent) => {
        received.push(event)
        if (event.type === 'done') resolve(undefined)
      }
      const onBreak = () => resolve(breaks++)
      streamCloudTurnEvents(device, turn.turnId, afterSeq, onEvent, onBreak)
    })
  }
  expect(breaks).toBeGreaterThan(3)
  expect(textOf(received)).toBe((await messagesOf(chatId))[1]?.content)
})

test('the files of a reply are delivered, listed and open to comments', async () => {
  const { chatId, events } = await converse(device, '/play pack')
  const delivered = events.filter(({ type }) => type === 'artifact-upsert').length
  const { artifacts } = await listCloudArtifacts(device, chatId)
  expect(artifacts).toHaveLength(delivered)
  const comments = [{ file: '01-dawn.svg', text: 'Warmer, please' }]
  const answer = await postPackComments(device, chatId, '/workspace/postcards', comments)
  expect(answer.appended).toMatch(/^## .+ · demo · 01-dawn\.svg\n\nWarmer, please\n$/)
  await expect(postPackComments(device, chatId, '/workspace/../../x', comments)).rejects.toThrow()
})

test('comments and findings in chats have the date of where the user is', async () => {
  const { chatId } = await converse(device, '/play pack')
  // At any moment, it is another day in one of them than in the other.
  for (const timezone of ['Pacific/Kiritimati', 'Pacific/Pago_Pago']) {
    const headers = { authorization: `Bearer ${device.accessToken}`, 'x-orbel-timezone': timezone }
    await fetch(`${server.url}/api/client/devices`, { method: 'POST', headers, body: '{}' })
    const comment = { pack: '/workspace/postcards', comments: [{ text: 'Warmer' }] }
    const commented = await device.send(
      'POST',
      `/api/chat/sessions/${chatId}/packs/comments`,
      comment,
    )
    const params = { name: 'chats.search', arguments: { query: '/play pack' } }
    const found = await device.send('POST', '/api/mcp', { id: 1, method: 'tools/call', params })
    const today = new Date().toLocaleDateString('sv', { timeZone: timezone })
    expect(JSON.stringify(commented.data)).toContain(`## ${today} `)
    expect(JSON.stringify(found.data)).toContain(`- ${today} “`)
  }
})

test('a question holds the reply until it is answered', async () => {
  const { chatId, turn } = await say(device, '/play ask')
  const events = await followTurn(device, turn.turnId, { until: ({ type }) => type === 'ask-user' })
  const { activeTurn, messages } = await getCloudSession(device, chatId)
  const [question] = messages[1]!.interactions!
  expect(activeTurn?.pendingAskUser).toMatchObject({ id: question!.id, deferrable: true })
  const answers = [{ questionId: 'route', selectedOptionIds: ['river'] }]
  const outcome = await answerChatInteraction(device, chatId, question!.id, { answers })
  expect(outcome).toMatchObject({ ok: true, mode: 'live' })
  const rest = await followTurn(device, turn.turnId, { afterSeq: events.length })
  expect(textOf(rest)).toContain('Along the river')
  // The answers stand on the card alone: a secret among them can be blotted out there.
  const [, reply] = await messagesOf(chatId)
  expect(reply?.toolExecutions).toMatchObject([{ summary: 'Which route shall we take?' }])
  const again = answerChatInteraction(device, chatId, question!.id, { answers })
  await expect(again).rejects.toMatchObject({ code: 'ASK_USER_ALREADY_RESOLVED' })
})

test('a question that was put off can be answered later, with a message and a reply of its own', async () => {
  const { chatId, turn } = await say(device, '/play ask')
  await followTurn(device, turn.turnId, { until: ({ type }) => type === 'ask-user' })
  await postAskUserDefer(device, chatId)
  expect((await followTurn(device, turn.turnId)).at(-1)).toMatchObject({ turnOutcome: 'complete' })
  const [, asking] = await messagesOf(chatId)
  const [question] = asking!.interactions!
  const answers = [{ questionId: 'route', selectedOptionIds: ['ridge'] }]
  const outcome = await answerChatInteraction(device, chatId, question!.id, { answers })
  expect(outcome).toMatchObject({ mode: 'deferred', status: 'answered' })
  const { messages, activeTurn } = await getCloudSession(device, chatId)
  expect(messages[2]).toMatchObject({ id: outcome.answerMessageId, role: 'user' })
  expect(messages[2]?.content).toContain('The ridge path')
  expect(activeTurn ?? messages[3]).toBeTruthy()
})

test('what is written during a free-chat reply gets its own reply, also when that one waits for an answer', async () => {
  const { chatId, turn } = await say(device, '/play ask')
  await followTurn(device, turn.turnId, { until: ({ type }) => type === 'ask-user' })
  const second = () => submitCloudTurn(device, chatId, 'And the weather?')
  await expect(second()).rejects.toMatchObject({ code: 'TURN_CONCURRENT_LIMIT' })
  await patchCloudSession(device, chatId, { freeChat: true })
  await expect(second()).rejects.toMatchObject({ code: 'USE_FREE_CHAT_INSERT' })
  const { userMessageId } = await postFreeChatInsert(device, chatId, 'And the weather?')
  await expect
    .poll(async () => (await messagesOf(chatId)).at(-1))
    .toMatchObject({ turnOutcome: 'complete', replyToMessageIds: [userMessageId] })
  // It can still be answered.
  expect((await messagesOf(chatId))[1]).toMatchObject({ interactions: [{ status: 'pending' }] })
})

test('a stopped reply keeps its text; an edited message takes the place of what followed it', async () => {
  const { chatId, turn } = await say(device, '/play ask')
  await followTurn(device, turn.turnId, { until: ({ type }) => type === 'ask-user' })
  await cancelCloudTurn(device, turn.turnId)
  const [question, reply] = await messagesOf(chatId)
  expect(reply).toMatchObject({
    turnOutcome: 'stopped',
    toolExecutions: [{ toolName: 'ask.user', status: 'error' }],
    content: expect.stringContaining('decide'),
  })
  const edited = await submitCloudTurn(device, chatId, 'Hello', {
    rewindFromMessageId: question?.id,
  })
  await followTurn(device, edited.turnId)
  expect((await messagesOf(chatId)).map(({ id }) => id)).toEqual([
    edited.userMessageId,
    edited.assistantMessageId,
  ])
})

test('what an agent did for an earlier wording of a message can be undone', async () => {
  const { endpoint, device: phone } = await signInWithEndpoint()
  endpoint.answers.push(
    calling(['vault_write', { path: 'Toast.md', content: 'A joke. Thanks.' }]),
    calling(['workspace_write', { path: 'toast.txt', content: 'A joke' }]),
    streamed([{ content: 'Done.' }]),
    calling(
      ['vault_edit', { path: 'Toast.md', passage: 'A joke. ', text: '' }],
      ['workspace_write', { path: 'toast.txt', content: '' }],
    ),
    streamed([{ content: 'Shorter.' }]),
    calling(
      ['vault_restore', { path: 'Toast.md' }],
      ['vault_read', { path: 'Toast.md' }],
      ['workspace_restore', { path: 'toast.txt' }],
      ['workspace_read', { path: 'toast.txt' }],
    ),
  )
  const { chatId, turn } = await say(phone, 'A short toast')
  await followTurn(phone, turn.turnId)
  const { turnId, userMessageId } = await submitCloudTurn(phone, chatId, 'Shorter')
  await followTurn(phone, turnId)
  const rewritten = { rewindFromMessageId: userMessageId }
  const edited = await submitCloudTurn(phone, chatId, 'Shorter, with the joke', rewritten)
  await followTurn(phone, edited.turnId)
  const { messages = [] } = endpoint.requests.at(-1) ?? {}
  expect(messages[0]?.content).toContain('still stands: Toast.md. If')
  expect(messages[0]?.content).toContain('still stands: /workspace/toast.txt. If')
  expect(messages.slice(-3).map(({ content }) => content)).toEqual([
    'A joke. Thanks.',
    'Saved /workspace/toast.txt (6 bytes).',
    'A joke',
  ])
})

test('an edit or a rewind that arrives twice leaves the reply to the first alone', async () => {
  const { chatId, turn } = await say(device, '/play ask')
  await followTurn(device, turn.turnId, { until: ({ type }) => type === 'ask-user' })
  const [question] = await messagesOf(chatId)
  const edit = () =>
    submitCloudTurn(device, chatId, '/play ask', { rewindFromMessageId: question!.id })
  const arrivals = await Promise.allSettled([edit(), edit()])
  arrivals.push(...(await Promise.allSettled([edit()])))
  const taken = arrivals.flatMap((arrival) => (arrival.status === 'fulfilled' ? arrival.value : []))
  expect(taken).toHaveLength(1)
  await expect(postSessionRewind(device, chatId, question!.id)).rejects.toMatchObject({
    status: 404,
  })
  const { activeTurn, messages } = await getCloudSession(device, chatId)
  expect(activeTurn?.turnId).toBe(taken[0]?.turnId)
  expect(messages).toHaveLength(2)
  await cancelCloudTurn(device, taken[0]!.turnId)
})

test('an account runs three replies at once; those that wait for the user hold up no other', async () => {
  const untilTheFirstWord = 10_000
  const patient = await startTestServer({ modelPace: untilTheFirstWord })
  onTestFinished(() => patient.stop())
  const phone = await signInTo(patient)
  for (let i = 0; i < 3; i++) await say(phone, 'Hello')
  await expect(say(phone, 'Hello')).rejects.toMatchObject({ code: 'TURN_CONCURRENT_LIMIT' })

  for (let i = 0; i < 3; i++) {
    const { turn } = await say(device, '/play ask')
    await followTurn(device, turn.turnId, { until: ({ type }) => type === 'ask-user' })
    onTestFinished(() => cancelCloudTurn(device, turn.turnId))
  }
  expect((await converse(device, 'Hello')).events.at(-1)).toMatchObject({ type: 'done' })
})

test('a failed reply tells its reason', async () => {
  const { chatId, events } = await converse(device, '/play error quota')
  expect(events.at(-1)).toMatchObject({ type: 'error', code: 'MODEL_PROVIDER_QUOTA' })
  expect((await messagesOf(chatId))[1]).toMatchObject({ turnOutcome: 'error' })
})

test.each([
  [
    'chat',
    async (phone: SignedInDevice) => {
      const { id } = await createCloudSession(phone)
      return { chatId: id, path: `/api/chat/sessions/${id}` }
    },
  ],
  [
    'orbel',
    async (phone: SignedInDevice) => {
      const about = { name: 'Theo', avatarId: 'kai', soul: 'Calm.', skillIds: ['tasks'] }
      const { orbel } = await postCloudOrbel(phone, about)
      return { chatId: orbel.homeSessionId, path: `/api/client/orbels/${orbel.id}` }
    },
  ],
])('what a deleted %s had under way ends with it', async (_, find) => {
  const endpoint = await startTestEndpoint()
  const model = { url: endpoint.url, key: '', name: 'patient' }
  const patient = await startTestServer({ model })
  onTestFinished(async () => {
    await patient.stop()
    endpoint.stop()
  })
  const task = { summary: 'Read', instructions: 'Read it all' }
  const call = { name: 'task_start', arguments: JSON.stringify(task) }
  endpoint.answers.push(streamed([{ tool_calls: [{ index: 0, id: 'c', function: call }] }]))
  // The reply goes on beside its task: both wait for the model, which thinks without end.
  const hungUp = vi.fn()
  const think = (response: ServerResponse) => response.on('close', hungUp).write(': thinking\n\n')
  endpoint.answers.push(think, think)
  const phone = await signInTo(patient)
  const { chatId, path } = await find(phone)
  await submitCloudTurn(phone, chatId, 'Read it all, please')
  await expect.poll(() => endpoint.requests).toHaveLength(3)
  expect((await phone.send('DELETE', path)).status).toBe(200)
  await expect.poll(() => hungUp.mock.calls).toHaveLength(2)
})
