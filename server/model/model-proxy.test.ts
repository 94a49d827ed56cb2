import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import type { OrbelServer } from '../orbel-server'
import { signInTo, startTestServer } from '../test-server'
import { refused, startTestEndpoint, streamed } from './test-endpoint'

const running: { stop(): unknown }[] = []
afterEach(async () => {
  for (const server of running.splice(0)) await server.stop()
})

/** A server whose model is the test endpoint, and a device that calls it as a local chat does. */
async function startWithEndpoint(options?: Parameters<typeof startTestEndpoint>[0]) {
  const endpoint = await startTestEndpoint(options)
  running.push(endpoint)
  const server = await startTestServer({ model: { url: endpoint.url, key: '', name: 'strict-1' } })
  running.push(server)
  const { accessToken } = await signInTo(server)
  return { endpoint, ask: (body: Record<string, unknown>) => ask(server, accessToken, body) }
}

function ask(server: OrbelServer, key: string, body: Record<string, unknown>) {
  return fetch(`${server.url}/api/llm/v1/chat/completions`, {
    method: 'POST',
    headers: { authorization: `Bearer ${key}`, 'content-type': 'application/json' },
    body: JSON.stringify(body),
  })
}

const tool = (name: string) => ({ type: 'function', function: { name, parameters: {} } })
const called = { id: 'c0', type: 'function', function: { name: 'time.now', arguments: '{}' } }

test('a strict endpoint accepts what the app sends, and the app gets its own tool names back', async () => {
  const { endpoint, ask } = await startWithEndpoint()
  const call = { index: 0, id: 'c1', function: { name: 'time_now_2', arguments: '{}' } }
  endpoint.answers.push(streamed([{ tool_calls: [call] }], { finish: 'tool_calls' }))
  const response = await ask({
    model: 'auto',
    stream: true,
    max_tokens: 16384,
    temperature: 0.7,
    reasoning_effort: 'high',
    metadata: { orbel_client: 'ios' },
    // The second name is what the first one would become.
    tools: [tool('time.now'), tool('time_now'), tool('ask.user')],
    messages: [
      { role: 'assistant', content: 'Good morning!' },
      { role: 'user', content: 'hello' },
      { role: 'assistant', content: '', tool_calls: [called] },
      { role: 'tool', tool_call_id: 'c0', name: 'time.now', content: 'noon' },
    ],
  })
  const text = await response.text()
  expect(text).toContain('"name":"time.now"')
  expect(text.trim().endsWith('data: [DONE]')).toBe(true)
  const [request] = endpoint.requests
  expect(request).toMatchObject({ model: 'strict-1', stream: true })
  expect(request?.tools?.map(({ function: { name } }) => name)).toEqual([
    'time_now_2',
    'time_now',
    'ask_user',
  ])
  expect(request?.messages.at(-1)).toMatchObject({ name: 'time_now_2' })
})

const hello = { role: 'user', content: 'hello' }
const picture = { type: 'image_url', image_url: { url: 'data:image/png;base64,AAAA' } }
const behindGateway = (raw: string) => ({ message: 'Provider returned error', metadata: { raw } })

// The signs say which requests hold the part: the two that are refused, the same two anew, and a later one.
test.each([
  ['--+++', '"reasoning_content"', { message: 'The `reasoning_content` must be passed back.' }],
  ['--+++', '"reasoning_content"', behindGateway('{"message":"reasoning_content is missing"}')],
  ['--+++', '"reasoning_details"', behindGateway('OpenRouter reasoning details are missing')],
  ['--+++', '"thought_signature"', { message: 'A call is missing a thought_signature.' }],
  ['--+++', '"none"', { message: 'Function tools with reasoning_effort are not supported.' }],
  ['++---', '"max_tokens"', { message: 'Request too large: Limit 8000, Requested 20000' }],
  // The next request may fare better.
  ['++--+', '"tools"', { message: 'gemma does not support tools' }],
  ['++--+', '"image_url"', { message: 'unknown variant `image_url`, expected `text`' }],
  // So does a shorter conversation.
  ['++--+', '"hello"', { message: 'Please reduce the length of the messages or completion.' }],
  ['++--+', '"hello"', { message: 'Range of input length should be [1, 30720]' }],
  ['++--+', '"hello"', { message: 'Prompt exceeds max length' }],
  ['++--+', '"hello"', { message: 'Prompt 超长' }],
  ['++--+', '"hello"', { message: 'Your request exceeded model token limit: 8192' }],
  ['++--+', '"hello"', { message: 'The prompt has 9000 tokens, and the model takes 8192.' }],
  ['++--+', '"hello"', { message: 'Context size has been exceeded.' }],
  [
    '++--+',
    '"hello"',
    { message: 'length of prompt_tokens (9) must be less than max_seq_len (8)' },
  ],
])('two requests at once are refused, and go out anew: %s %s %j', async (sent, part, error) => {
  const { endpoint, ask } = await startWithEndpoint({ takesAnyOption: true })
  let waiting = 0
  const refuseBoth: (typeof endpoint.answers)[number] = async (response) => {
    waiting += 1
    await vi.waitUntil(() => waiting === 2)
    refused(400, JSON.stringify({ error }))(response)
  }
  endpoint.answers.push(refuseBoth, refuseBoth)
  const messages = [
    { role: 'user', content: [{ type: 'text', text: 'hello' }, picture] },
    { role: 'assistant', content: '', tool_calls: [called] },
    { role: 'tool', tool_call_id: 'c0', name: 'time.now', content: 'noon' },
    { role: 'assistant', content: 'It is noon.' },
    { role: 'user', content: 'Thanks' },
  ]
  const request = { messages, max_tokens: 16384, tools: [tool('time.now')] }
  const askOnce = async () => (await ask(request)).status
  expect([...(await Promise.all([askOnce(), askOnce()])), await askOnce()]).toEqual([200, 200, 200])
  const bodies = endpoint.requests.map((body) => JSON.stringify(body))
  expect(bodies.map((body) => (body.includes(part) ? '+' : '-')).join('')).toBe(sent)
})

test('where a reply without a word is to go on, the shorter conversation still holds its question', async () => {
  const { endpoint, ask } = await startWithEndpoint()
  endpoint.answers.push(refused(400, '{"error":{"message":"Prompt exceeds max length"}}'))
  const said = (role: string, content: string) => ({ role, content })
  const before = [said('user', 'Write a book'), said('assistant', 'Once upon a time')]
  const messages = [...before, said('user', 'What time is it?'), said('user', 'continue')]
  expect((await ask({ messages })).status).toBe(200)
  expect(endpoint.requests[1]?.messages).toEqual([said('user', 'What time is it?\n\ncontinue')])
})

test.each([
  [400, 'context canceled'],
  [400, 'The security token has expired'],
  [429, 'Too many tokens, please wait before trying again.'],
  [503, 'Too many tokens, please wait before trying again.'],
  [500, 'rpc error: code = DeadlineExceeded desc = context deadline exceeded'],
])('a failure that may pass shortens no conversation: %i %s', async (status, message) => {
  const { endpoint, ask } = await startWithEndpoint()
  endpoint.answers.push(refused(status, JSON.stringify({ error: { message } })))
  const messages = [hello, { role: 'assistant', content: 'Hi' }, hello]
  expect((await ask({ messages })).status).toBe(status)
  expect(endpoint.requests).toHaveLength(1)
})

test('a picture in a conversation that is too long stays, unless it is too much by itself', async () => {
  const { endpoint, ask } = await startWithEndpoint()
  const message = 'Total tokens of image and text exceed max message tokens'
  const tooLong = refused(400, JSON.stringify({ error: { message } }))
  endpoint.answers.push(tooLong)
  const newest = { role: 'user', content: [{ type: 'text', text: 'What is this?' }, picture] }
  await ask({ messages: [hello, { role: 'assistant', content: 'Hi' }, newest] })
  expect(endpoint.requests.at(-1)?.messages).toEqual([newest])
  endpoint.answers.push(tooLong)
  expect((await ask({ messages: [newest] })).status).toBe(200)
  expect(endpoint.requests.at(-1)?.messages[0]?.content).toContain("picture that can't be shown")
})

test('where a model takes one picture, it is the newest', async () => {
  const { endpoint, ask } = await startWithEndpoint()
  const message = 'At most 1 image(s) may be provided in one request.'
  endpoint.answers.push(refused(400, JSON.stringify({ error: { message } })))
  const show = (text: string) => ({ role: 'user', content: [{ type: 'text', text }, picture] })
  const messages = [show('What is this?'), { role: 'assistant', content: 'A fern.' }, show('This?')]
  expect((await ask({ messages })).status).toBe(200)
  const [first, , newest] = endpoint.requests.at(-1)?.messages ?? []
  expect([typeof first?.content, newest]).toEqual(['string', messages[2]])
})

test('what an endpoint has asked for is forgotten once it refuses that', async () => {
  const { endpoint, ask } = await startWithEndpoint({ takesAnyOption: true })
  const refusal = (message: string) => refused(400, JSON.stringify({ error: { message } }))
  const messages = [hello, { role: 'assistant', content: 'Hi' }, hello]
  endpoint.answers.push(refusal('The reasoning_content is missing'), streamed([{ content: 'Hm' }]))
  expect((await ask({ messages })).status).toBe(200)
  endpoint.answers.push(refusal("The property 'reasoning_content' is unsupported"))
  expect((await ask({ messages })).status).toBe(400)
  expect((await ask({ messages })).status).toBe(200)
  expect(JSON.stringify(endpoint.requests.at(-1))).not.toContain('reasoning_content')
})

test.each([
  { messages: [null] },
  { messages: [{ role: 'user', content: { toString: null } }] },
  { messages: [{ role: 'user', content: [null] }] },
  { messages: [hello, { role: 'assistant', tool_calls: [{ id: 'a', function: null }] }] },
  { messages: [hello, { role: 'tool', name: 7, content: '' }] },
  { messages: [hello], tools: [{ function: {} }] },
])('%j is refused, and never reaches the model', async (body) => {
  const { endpoint, ask } = await startWithEndpoint()
  expect((await ask(body)).status).toBe(400)
  expect(endpoint.requests).toEqual([])
})

test('a phone hears that the model is still there while it thinks', async () => {
  const { endpoint, ask } = await startWithEndpoint()
  let answer = () => {}
  const heard = new Promise<void>((resolve) => {
    answer = resolve
  })
  endpoint.answers.push(async (response) => {
    response.writeHead(200, { 'content-type': 'text/event-stream' })
    response.write(': thinking\n\n')
    await heard
    return streamed([{ content: 'Done' }])(response)
  })
  const messages = [{ role: 'user', content: 'hello' }]
  const reader = (await ask({ messages, stream: true })).body!.getReader()
  expect((await reader.read()).value?.length).toBeGreaterThan(0)
  answer()
  let rest = ''
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    rest += new TextDecoder().decode(part.value)
  }
  expect(rest).toContain('Done')
})

test('an unreachable model is a clear failure, not a refused sign-in', async () => {
  const model = { url: 'http://127.0.0.1:9/v1', key: '', name: 'none' }
  const server = await startTestServer({ model })
  running.push(server)
  const { accessToken } = await signInTo(server)
  const messages = [{ role: 'user', content: 'hello' }]
  const response = await ask(server, accessToken, { messages, stream: true })
  expect(response.status).toBe(502)
  expect((await response.json()).error.message).toContain('ORBEL_LLM_URL')
})

test('the scripted model answers in the language of the question, goes on, and fails when asked to', async () => {
  const server = await startTestServer()
  running.push(server)
  const { modelKey } = await signInTo(server, { username: 'local' })
  const reply = async (content: string, ...later: object[]) => {
    const messages = [{ role: 'user', content }, ...later]
    const response = await ask(server, modelKey, { messages })
    return {
      status: response.status,
      code: response.headers.get('x-orbel-error-code'),
      body: await response.json(),
    }
  }
  expect((await reply('Who are you?')).body.choices[0].message.content).toContain('scripted model')
  const begun = { role: 'assistant', content: '**1.** The pa' }
  expect((await reply('/play long', begun)).body.choices[0].message.content).toMatch(/^th follows/)
  expect((await reply('你是谁？')).body.choices[0].message.content).toContain('脚本模型')
  expect(await reply('/play error credit')).toMatchObject({
    status: 402,
    code: 'CREDIT_BUDGET_EXCEEDED',
  })
})

test('the scripted model offers to play only what the chat has the tools for', async () => {
  const server = await startTestServer()
  running.push(server)
  const { accessToken } = await signInTo(server)
  const messages = [{ role: 'user', content: '/play' }]
  const offers = async (...names: string[]) => {
    const response = await ask(server, accessToken, { messages, tools: names.map(tool) })
    const list: string = (await response.json()).choices[0].message.content
    return ['think', 'remember', 'remind', 'secret', 'job'].filter((name) =>
      list.includes(`/play ${name}\``),
    )
  }
  expect(await offers()).toEqual(['think'])
  expect(await offers('reminder.set', 'task.start')).toEqual(['think', 'remind', 'job'])
})

test('a local chat plays tools too: each result leads to the next step', async () => {
  const server = await startTestServer()
  running.push(server)
  const { accessToken } = await signInTo(server)
  const tools = [tool('time.now'), tool('file_write')]
  const messages: object[] = [{ role: 'user', content: '/play tools' }]
  const called: string[] = []
  for (;;) {
    const response = await ask(server, accessToken, { messages, tools })
    const [{ message }] = (await response.json()).choices
    messages.push(message)
    if (!message.tool_calls) break
    const [{ id, function: call }] = message.tool_calls
    called.push(call.name)
    messages.push({ role: 'tool', tool_call_id: id, content: `${call.name} is done` })
  }
  expect(called).toEqual(['time.now', 'file_write'])
  expect(messages.at(-1)).toMatchObject({ content: expect.stringContaining('file_write is done') })
})

test('a device that hangs up stops the model', async () => {
  const hangUp = new AbortController()
  const stopped = new Promise((resolve) => {
    const endpoint = createServer((request, response) => {
      response.writeHead(200, { 'content-type': 'text/event-stream' })
      response.write('data: {"choices":[{"index":0,"delta":{"content":"Once"}}]}\n\n')
      request.on('close', () => resolve('stopped'))
    })
    running.push({ stop: () => endpoint.close() })
    endpoint.listen(0, '127.0.0.1', async () => {
      const url = `http://127.0.0.1:${(endpoint.address() as AddressInfo).port}/v1`
      const server = await startTestServer({ model: { url, key: '', name: 'endless' } })
      running.push(server)
      const { accessToken } = await signInTo(server)
      const messages = [{ role: 'user', content: 'Tell me a story' }]
      const response = await fetch(`${server.url}/api/llm/v1/chat/completions`, {
        method: 'POST',
        headers: { authorization: `Bearer ${accessToken}` },
        body: JSON.stringify({ messages, stream: true }),
        signal: hangUp.signal,
      })
      await response.body?.getReader().read()
      hangUp.abort()
    })
  })
  expect(await stopped).toBe('stopped')
})

test('local chats have a record on the server, which follows their title', async () => {
  const server = await startTestServer()
  running.push(server)
  const device = await signInTo(server, { username: 'local' })
  const path = '/api/client/llm-sessions'
  const { data } = await device.send('POST', path, { kind: 'chat', deviceId: device.deviceId })
  const rename = (id: unknown) => device.send('PATCH', `${path}/${id}`, { title: 'Lisbon' })
  expect((await rename((data as { id: string }).id)).data).toMatchObject({ title: 'Lisbon' })
  expect((await rename('another')).status).toBe(404)
  expect((await rename('__proto__')).status).toBe(404)
})

test('only signed-in accounts may use the proxy', async () => {
  const server = await startTestServer()
  running.push(server)
  const messages = [{ role: 'user', content: 'hello' }]
  expect((await ask(server, 'sk-guess', { messages })).status).toBe(401)
})

test.each([
  ['demo', true, true],
  ['demo', false, true],
  ['local', true, false],
])('an answer costs "%s" credits (streamed: %s): %s', async (username, stream, isPaid) => {
  const server = await startTestServer()
  running.push(server)
  const { modelKey, send } = await signInTo(server, { username })
  const balance = async () =>
    ((await send('GET', '/api/client/me')).data as { credit: { total: number } }).credit.total
  const before = await balance()
  await (await ask(server, modelKey, { messages: [hello], stream })).text()
  expect((await balance()) < before).toBe(isPaid)
})
