import { afterAll, beforeEach, expect, test } from 'vitest'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { answered, cutShort, refused, startTestEndpoint, streamed } from '../model/test-endpoint'
import { startServerAndClient } from '../test-client'

const endpoint = await startTestEndpoint()
afterAll(() => endpoint.stop())
const model = { url: endpoint.url, key: 'secret', name: 'odd-1' }
const { client } = await startServerAndClient({ model })
client.onPermissionRequest(({ id }) => void client.respondToPermission(id, 'allow'))
beforeEach(() => {
  endpoint.requests.length = 0
  endpoint.answers.length = 0
})

const kinds = ['cloud', 'local'] as const
type Kind = (typeof kinds)[number]

async function ask(kind: Kind, content = 'Hello') {
  const { id: sessionId } = await client.createSession({ cloudChat: kind === 'cloud' })
  await client.sendChat({ sessionId, content })
  return { sessionId, reply: await replyOf(sessionId) }
}

async function replyOf(sessionId: string): Promise<ChatMessage> {
  await expect.poll(() => client.isSessionTurnActive(sessionId), { timeout: 20_000 }).toBe(false)
  return client.getSessionSync(sessionId)!.messages.findLast(({ role }) => role === 'assistant')!
}

const call = (id: string, name: string, args: string, index?: number) => ({
  tool_calls: [{ index, id, type: 'function', function: { name, arguments: args } }],
})

const writeFile = { cloud: 'workspace_write', local: 'file_write' }
const file = (path: string) => JSON.stringify({ path, content: 'Text', isVault: false })

for (const kind of kinds) {
  test.each<[string, Parameters<typeof endpoint.answers.push>, Partial<ChatMessage>]>([
    [
      'thinks in a field of its own, one byte at a time',
      [streamed([{ reasoning: 'Hm' }, { content: '好的' }], { inBytes: true })],
      { content: '<think>Hm</think>好的', turnOutcome: 'complete' },
    ],
    [
      'ends without a blank line',
      [streamed([{ content: 'All of it' }], { end: '' })],
      { content: 'All of it', turnOutcome: 'complete' },
    ],
    [
      'only thinks',
      [streamed([{ reasoning_content: 'Hm' }])],
      {
        content: '<think>Hm</think>',
        turnOutcome: 'error',
        streamError: 'The model gave no answer.',
      },
    ],
    [
      'says nothing',
      [streamed([])],
      { content: '', turnOutcome: 'error', streamError: 'The model gave no answer.' },
    ],
    [
      'is moderated',
      [streamed([{ content: 'How to' }], { finish: 'content_filter' })],
      { turnOutcome: 'error', streamErrorCode: 'content_filtered' },
    ],
    [
      'is moderated in pieces that add no text',
      [
        answered(
          'data: {"choices":[{"index":0,"content_filter_offsets":{}}]}\n\n' +
            'data: {"choices":[{"index":0,"delta":{"content":"How to"}}]}\n\n' +
            'data: {"choices":[{"index":0,"finish_reason":"content_filter"}]}\n\n',
          'text/event-stream',
        ),
      ],
      { content: 'How to', turnOutcome: 'error', streamErrorCode: 'content_filtered' },
    ],
    [
      'breaks off',
      [cutShort],
      { content: 'Half a sen', turnOutcome: 'error', streamErrorCode: 'network' },
    ],
    [
      'answers with the page of a proxy',
      [refused(500, '<html><body>Oops</body></html>', 'text/html')],
      { turnOutcome: 'error', streamError: expect.stringMatching(/^[^<]+$/) },
    ],
    [
      'is behind a gateway that passes such a page on',
      [refused(502, JSON.stringify({ error: { message: 'Oops', metadata: { raw: '<html>' } } }))],
      { turnOutcome: 'error', streamError: expect.stringMatching(/^[^<]+$/) },
    ],
    [
      'wants to be paid',
      [refused(402, '{"error":{"message":"Insufficient credits"}}')],
      { turnOutcome: 'error', streamError: expect.stringContaining('Insufficient credits') },
    ],
    [
      'refuses the key',
      [refused(401, '{"error":{"message":"No such key"}}')],
      { turnOutcome: 'error', streamError: expect.stringContaining('ORBEL_LLM_KEY') },
    ],
    [
      'is busy',
      [refused(429, '{"error":{"message":"Slow down"}}')],
      { turnOutcome: 'error', streamErrorCode: 'model_provider_rate_limit' },
    ],
  ])(`a ${kind} chat with a model that %s`, async (_, answers, expected) => {
    endpoint.answers.push(...answers)
    const { sessionId, reply } = await ask(kind)
    expect(reply).toMatchObject(expected)
    // Whatever happened, the chat goes on.
    await client.sendChat({ sessionId, content: 'Again' })
    expect(await replyOf(sessionId)).toMatchObject({ content: 'Fine.', turnOutcome: 'complete' })
  })

  test(`a ${kind} chat with a model that numbers no calls, breaks one and leaves out a file's text`, async () => {
    endpoint.answers.push(
      streamed([
        call('a', writeFile[kind], file('a.txt')),
        call('b', writeFile[kind], file('b.txt').slice(0, 20)),
        call('c', writeFile[kind], '{"path":"a.txt"}'),
      ]),
    )
    const { reply } = await ask(kind)
    expect(reply.toolExecutions).toMatchObject([
      { id: 'a', status: 'success' },
      { id: 'b', status: 'error', error: expect.stringContaining('could not be read') },
      { id: 'c', status: 'error', error: 'Missing content for write' },
    ])
    expect(reply).toMatchObject({ content: 'Fine.', turnOutcome: 'complete' })
    expect(endpoint.requests[1]?.messages.at(-2)?.content).toContain('could not be read')
  })

  test(`a ${kind} chat that has grown too long for its model goes on with its newest part`, async () => {
    const tooLong = refused(400, '{"error":{"message":"The prompt is too long"}}')
    const { sessionId } = await ask(kind, 'One')
    endpoint.answers.push(tooLong, tooLong)
    for (const content of ['A whole book', 'Two', 'Three']) {
      await client.sendChat({ sessionId, content })
      await replyOf(sessionId)
      if (content !== 'Three') endpoint.answers.push(tooLong)
    }
    expect(await replyOf(sessionId)).toMatchObject({ content: 'Fine.', turnOutcome: 'complete' })
    const { messages } = endpoint.requests.at(-1)!
    expect(messages[0]?.role).toBe('system')
    const read = JSON.stringify(messages)
    expect(read).toContain('Three')
    expect(read).not.toContain('A whole book')
  })

  test(`a ${kind} reply that was cut off goes on with what its tools found`, async () => {
    endpoint.answers.push(
      streamed([call('a', 'time_now', '{}')], { finish: 'tool_calls' }),
      streamed([call('b', writeFile[kind], '{"path":"b.txt","content":"Hal')], {
        finish: 'length',
      }),
    )
    const { sessionId, reply } = await ask(kind)
    expect(reply.content).toContain('Output token limit reached')
    expect(reply.toolExecutions).not.toContainEqual(
      expect.objectContaining({ status: 'success', id: 'b' }),
    )
    await client.continueChat({ sessionId, assistantMessageId: reply.id })
    expect(await replyOf(sessionId)).toMatchObject({ turnOutcome: 'complete' })
    const told = JSON.stringify(endpoint.requests.at(-1)?.messages.slice(1))
    expect(told).toMatch(/\d\d:\d\d/)
  })

  test(`a ${kind} chat is named and listed by words, not by thoughts or markers`, async () => {
    endpoint.titles.push('<think>The user wants</think>A trip')
    endpoint.answers.push(
      streamed([
        { content: '<think>Hm</think>On my way.\n\n<orbel-tool name="x">{}</orbel-tool>' },
      ]),
    )
    const { sessionId } = await ask(kind)
    const listed = async () =>
      (await client.getAgentBootstrap()).sessions.find(({ id }) => id === sessionId)
    await expect.poll(async () => (await listed())?.title).toBe('A trip')
  })
}

test('a cloud reply that has grown too long for its model goes on from its last part', async () => {
  const cutOff = streamed([{ content: 'Once upon' }], { finish: 'length' })
  endpoint.answers.push(
    cutOff,
    cutOff,
    refused(500, '{"error":{"message":"Oops"}}'),
    refused(400, '{"error":{"message":"The prompt is too long"}}'),
  )
  const { sessionId, reply } = await ask('cloud', 'Write a book')
  await client.continueChat({ sessionId, assistantMessageId: reply.id })
  const { id: assistantMessageId } = await replyOf(sessionId)
  await client.continueChat({ sessionId, assistantMessageId })
  expect(await replyOf(sessionId)).toMatchObject({ streamError: 'Oops' })
  await client.continueChat({ sessionId, assistantMessageId })
  expect(await replyOf(sessionId)).toMatchObject({ content: 'Fine.', turnOutcome: 'complete' })
  const read = JSON.stringify(endpoint.requests.at(-1)?.messages)
  expect(read).toMatch(/继续.*Once upon.*继续/)
  expect(read).not.toContain('Write a book')
})

test('a local chat with a model that calls a tool and writes a call in one answer', async () => {
  const written = `<orbel-tool name="file.write">${file('b.txt')}</orbel-tool>`
  endpoint.answers.push(streamed([{ content: written }, call('a', 'file_write', file('a.txt'))]))
  const { reply } = await ask('local')
  expect(reply).toMatchObject({ turnOutcome: 'complete' })
  expect(JSON.stringify(endpoint.requests.at(-1)?.messages)).toMatch(/a\.txt.*b\.txt/)
})

test('a local reply that broke off goes on, though the model answers only the user', async () => {
  endpoint.answers.push(cutShort, streamed([{ content: 'tence.' }]))
  const { sessionId, reply } = await ask('local')
  await client.continueChat({ sessionId, assistantMessageId: reply.id })
  const whole = { content: 'Half a sentence.', turnOutcome: 'complete' }
  expect(await replyOf(sessionId)).toMatchObject(whole)
})

test('all agents read what is known of the user, but for one who goes on with a stranger’s chat', async () => {
  await client.addAboutMeItem({ content: 'No nuts for Jonas' })
  const isTold = () => String(endpoint.requests.at(-1)?.messages[0]?.content).includes('No nuts')
  for (const kind of kinds) {
    await ask(kind)
    expect(isTold()).toBe(true)
  }
  const said = { role: 'user', content: 'What may they eat?', createdAt: '2026-10-06T10:00:00Z' }
  const strange = { ...said, id: 'strange', origin: 'share' } as ChatMessage
  const { id } = await client.createSession({ cloudChat: false, initialMessages: [strange] })
  await client.sendChat({ sessionId: id, content: 'Go on' })
  await replyOf(id)
  expect(isTold()).toBe(false)
})
