import { beforeEach, expect, test, vi } from 'vitest'
import { replyBodyText } from '@/engine/reply/thinking-text'
import type { TurnMessage } from '@/engine/turn/turn-host'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { wasLeft } from '@/platform/open-database'
import { LocalReply, type LocalTurn } from './local-reply'
import { openTestAgent, type TestAgent } from './test-agent'
import { runLocalTurn } from './turn-loop'

vi.mock('@/platform/open-database', async (load) => ({
  ...(await load<object>()),
  wasLeft: vi.fn(),
}))

interface ModelRequestBody {
  messages: TurnMessage[]
  metadata?: object
}

let agent: TestAgent
let turn: LocalTurn
let requests: { headers: Headers; body: ModelRequestBody }[]

const delta = (fields: object, finish_reason: string | null = null) =>
  `data: ${JSON.stringify({ choices: [{ delta: fields, finish_reason }] })}\n\n`
const calls = (...names: string[]) =>
  delta(
    {
      tool_calls: names.map((name, index) => ({
        index,
        id: `c${index}`,
        function: { name, arguments: '{}' },
      })),
    },
    'tool_calls',
  )

/** Has the model answer the calls of a turn one after another, the last answer over and over. */
function answer(...streams: string[]): void {
  requests = []
  vi.stubGlobal('fetch', async (_: string, { headers, body }: RequestInit) => {
    requests.push({ headers: new Headers(headers), body: JSON.parse(String(body)) })
    return new Response(streams.length > 1 ? streams.shift() : streams[0])
  })
}

beforeEach(async () => {
  const reply: ChatMessage = { id: 'r', role: 'assistant', content: '', createdAt: '' }
  agent = await openTestAgent(reply)
  agent.chat.llmSessionId = 'llm-1'
  agent.account.offerModels([{ name: 'online:m1', multiplier: 2 }])
  const token = agent.turns.beginLocal('chat', 's')!
  turn = {
    token,
    reply: new LocalReply(agent.chat, reply, (event) => agent.turns.tell(event)),
    requestText: 'Hi',
    modelId: 'online:m1',
    wireModelId: 'm1',
    reasoningEffort: 'high',
    messages: [{ role: 'user', content: 'Hi' }],
    tools: [],
  }
  vi.spyOn(console, 'error').mockReturnValue()
})

const run = () => runLocalTurn(agent, turn)
const lastEvent = () => agent.events.at(-1)

test('results of calls and of written markers go back in the forms that servers accept', async () => {
  const marker = '<orbel-tool name="file.read">{"path": ""}</orbel-tool>'
  answer(
    delta({ content: `Looking <orbel-artifact>{}</orbel-artifact>${marker}` }) +
      calls('time.now', 'nonsense'),
    delta({ content: 'Done' }, 'stop'),
  )
  await run()

  const [, ...results] = requests[1]?.body.messages ?? []
  expect(results).toEqual([
    {
      role: 'assistant',
      content: `Looking ${marker}`,
      tool_calls: [
        { id: 'c0', type: 'function', function: { name: 'time.now', arguments: '{}' } },
        { id: 'c1', type: 'function', function: { name: 'nonsense', arguments: '{}' } },
      ],
    },
    {
      role: 'tool',
      tool_call_id: 'c0',
      name: 'time.now',
      content: expect.stringMatching(/^当前时间 .*\n\d{4}-/),
    },
    {
      role: 'tool',
      tool_call_id: 'c1',
      name: 'nonsense',
      content: 'Error: Unknown tool: nonsense',
    },
    {
      role: 'user',
      content: expect.stringMatching(
        /^<orbel-tool-result id=".+" name="file.read" status="error">/,
      ),
    },
  ])
  expect(turn.reply.now.toolExecutions?.map((tool) => tool.status)).toEqual([
    'success',
    'error',
    'error',
  ])
  expect(lastEvent()).toMatchObject({ type: 'done', messageId: 'r', streamId: 's', modelId: 'm1' })
})

test('what is said after tools begins a paragraph, whatever was thought in between', async () => {
  answer(
    delta({ content: 'Let me see.' }) + calls('nonsense'),
    delta({ reasoning_content: 'Hm' }) + calls('nonsense'),
    delta({ content: 'Done' }, 'stop'),
  )
  await run()
  expect(replyBodyText(turn.reply.now.content)).toBe('Let me see.\n\nDone')
  const { messages = [] } = requests[2]?.body ?? {}
  const said = messages.filter(({ role }) => role === 'assistant').map(({ content }) => content)
  expect(said).toEqual(['Let me see.', null])
  const told = agent.events.map((event) => (event.type === 'delta' ? event.delta : ''))
  expect(told.join('')).toBe(turn.reply.now.content)
})

test('the proxy learns what a call is for', async () => {
  answer(delta({ content: 'Hi' }, 'stop'))
  await run()
  expect(Object.fromEntries(requests[0]?.headers ?? [])).toMatchObject({
    authorization: `Bearer ${agent.account.modelKey}`,
    'x-orbel-scene': 'chat',
    'x-orbel-purpose': 'main',
    'x-orbel-reasoning-effort': 'high',
    'x-orbel-device-id': expect.any(String),
  })
  expect(requests[0]?.body).toMatchObject({
    model: 'm1',
    stream: true,
    max_tokens: 16384,
    temperature: 0.7,
    metadata: expect.objectContaining({ orbel_stream_id: 's', orbel_message_id: 'r' }),
  })
})

test('a provider called directly is told nothing of the account', async () => {
  agent.account.change({ mode: 'direct', liteLlmKey: 'key' })
  answer(delta({ content: 'Hi' }, 'stop'))
  await run()
  const names = [...(requests[0]?.headers.keys() ?? [])]
  expect(names.filter((name) => name.startsWith('x-orbel'))).toEqual(['x-orbel-timezone'])
})

test('each answer is paid for once, and a faulty screen does not end the turn', async () => {
  agent.account.onChange(() => {
    throw new Error('faulty screen')
  })
  answer(calls('time.now'), calls('time.now'), delta({ content: 'x'.repeat(3500) }, 'stop'))
  await run()
  // Twice the least, and about a thousand tokens of a model that costs double.
  expect(turn.reply.now.consumedCredits).toBe(3.1)
  expect(agent.account.state.user?.credits.total).toBe(1.9)
  expect(lastEvent()).toMatchObject({ type: 'done', consumedCredits: 3.1 })
})

test('a turn ends after fifteen rounds of tools, and says so', async () => {
  answer(calls('time.now'))
  await run()
  expect(requests).toHaveLength(15)
  expect(turn.reply.now).toMatchObject({
    turnOutcome: 'complete',
    content: expect.stringContaining('Maximum tool execution turns (15) reached'),
  })
})

test('a turn ends with as many calls of tools as the user allows', async () => {
  await agent.settings.members.setHarnessSettings({ maxToolCallsPerTurn: 3 })
  answer(calls('time.now', 'time.now'))
  await run()
  expect(requests).toHaveLength(2)
  expect(turn.reply.now.content).toContain('Maximum tool execution turns (3) reached')
})

test('an answer at the output limit ends the turn, with its reasoning closed', async () => {
  answer(delta({ reasoning: 'Hm' }, 'length'))
  await run()
  expect(requests).toHaveLength(1)
  expect(turn.reply.now.content).toBe(
    '<think>Hm</think>\n\n*(⚠️ Output token limit reached during deep reasoning. Reply "Continue" to proceed.)*',
  )
  expect(turn.reply.now.turnOutcome).toBe('complete')
})

const SEARCH = '<orbel-tool name="search">{}</orbel-tool>'

test.each([
  ['calls', calls('search', 'search'), ['running', 'running']],
  ['names in its text', delta({ content: SEARCH + SEARCH }, 'stop'), ['running']],
])('the chat knows at any time which of the tools have run that the model %s', async (...row) => {
  const [, asked, atFirst] = row
  const known: unknown[] = []
  agent.mcpClient.getTools.mockReturnValue([{ name: 'search' }])
  agent.mcpClient.callTool.mockImplementation(async () => {
    known.push(turn.reply.now.toolExecutions?.map((tool) => tool.status))
    return { content: [{ type: 'text', text: 'Found' }] }
  })
  answer(asked, delta({ content: 'Done' }, 'stop'))
  await run()
  expect(known).toEqual([atFirst, ['success', 'running']])
  expect(turn.reply.now.toolExecutions).toMatchObject([{ result: 'Found' }, { result: 'Found' }])
})

test('a stop before the tools run leaves nothing of them', async () => {
  agent.log.audit.mockImplementation(async () => turn.token.abort.abort())
  answer(calls('file_write'))
  await run()
  expect(turn.reply.now).toMatchObject({ turnOutcome: 'stopped', toolExecutions: [] })
  expect(lastEvent()).toMatchObject({ type: 'stopped', turnOutcome: 'stopped' })
})

test('words that arrive together with the stop are not written any more', async () => {
  answer(delta({ reasoning_content: 'Hm' }) + delta({ content: 'Late' }, 'stop'))
  agent.turns.onEvent(({ type }) => type === 'delta' && turn.token.abort.abort())
  await run()
  expect(agent.chat.messages).toMatchObject([
    { content: '<think>Hm</think>', turnOutcome: 'stopped' },
  ])
})

test.each([
  [401, 1],
  [503, 0],
])(
  'a refusal with %d asks the server %d times whether the sign-in still holds',
  async (status, times) => {
    vi.stubGlobal('fetch', async () => new Response('{"error":"No"}', { status }))
    await run()
    expect(turn.reply.now.turnOutcome).toBe('error')
    expect(agent.refreshUserData).toHaveBeenCalledTimes(times)
  },
)

test.each([
  ['a lost connection', false, '', 'error'],
  // This one is answered anew.
  ['a user who has left the page before the first word', true, '', 'interrupted'],
  // Nobody does that without free chat: the user may have it go on.
  ['the same without free chat', true, '', 'stopped'],
  ['a user who has left the page amid the reply', true, 'Half', 'stopped'],
])('%s is told from other ends', async (what, isLeft, content, turnOutcome) => {
  vi.mocked(wasLeft).mockResolvedValue(isLeft)
  agent.freeChat.isOn.mockReturnValue(what !== 'the same without free chat')
  const chunks = [delta({ content })]
  const cutOff = new ReadableStream({
    pull(stream) {
      const chunk = chunks.shift()
      if (chunk) stream.enqueue(new TextEncoder().encode(chunk))
      else stream.error(new TypeError('Load failed'))
    },
  })
  vi.stubGlobal('fetch', async () => new Response(cutOff))
  await run()
  expect(turn.reply.now).toMatchObject({ content, turnOutcome })
  expect(Boolean(turn.reply.now.streamError)).toBe(!isLeft)
})

test('a failure that the model explains is told at once', async () => {
  vi.mocked(wasLeft).mockResolvedValue(true)
  answer('data: {"error":{"message":"Worn out"}}\n\n')
  await run()
  expect(turn.reply.now).toMatchObject({ turnOutcome: 'error', streamError: 'Worn out' })
})
