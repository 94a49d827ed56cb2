import { beforeEach, expect, test, vi } from 'vitest'
import { replyBodyText } from '@/engine/reply/thinking-text'
import type { TurnMessage } from '@/engine/turn/turn-host'
import type { ChatMessage, ChatSession, ChatStreamEvent } from '@/foundation/records/chat-records'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import { LocalReply } from './local-reply'
import { localTurnLoopMembers } from './local-turn-loop'
import type { LocalTurn } from './turn-records'

interface ModelRequestBody {
  messages: TurnMessage[]
  metadata?: object
}

type Client = Parameters<typeof localTurnLoopMembers>[0]

let client: Client
let turn: LocalTurn
let events: ChatStreamEvent[]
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

beforeEach(() => {
  vi.spyOn(console, 'info').mockReturnValue()
  stubLocalStorage()
  events = []
  const reply: ChatMessage = { id: 'r', role: 'assistant', content: '', createdAt: '' }
  const token = { sessionId: 'chat', streamId: 's', abort: new AbortController() }
  const chat = { id: 'chat', messages: [reply] } as unknown as ChatSession
  turn = {
    token,
    reply: new LocalReply(chat, reply, (event) => events.push(event)),
    requestText: 'Hi',
    modelId: 'online:m1',
    wireModelId: 'm1',
    reasoningEffort: 'high',
    messages: [{ role: 'user', content: 'Hi' }],
    tools: [],
  }
  const user = { id: 'u', username: 'u', isAdmin: false, credit: 10, credits: { total: 10 } }
  let isOver = false
  client = {
    authState: { user, mode: 'proxy', accessToken: 't', litellmUrl: 'https://proxy/v1/' },
    mcpClient: { getTools: () => [] },
    refreshUserData: vi.fn(),
    _availableModels: [{ name: 'online:m1', multiplier: 2 }],
    _changeAuth: (changes: Partial<Client['authState']>) => {
      Object.assign(client.authState, changes)
      throw new Error('faulty screen')
    },
    _buildLlmMetadata: async (...source: string[]) => ({ source }),
    _isLocalTurnOver: () => isOver,
    _leaveLocalTurn: () => {
      isOver = true
      return true
    },
    _llmApiKey: () => 't',
    _maybeRepayFreeChatDebt: vi.fn(),
    _persistSessions: () => true,
    _runCanonicalAudit: async () => {},
    _sessions: new Map([['chat', chat]]),
    _whenPersisted: async () => {},
  } as unknown as Client
  vi.spyOn(console, 'error').mockReturnValue()
})

const run = () => localTurnLoopMembers(client)._runLocalTurn(turn)
const lastEvent = () => events.at(-1)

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
  const told = events.map((event) => (event.type === 'delta' ? event.delta : ''))
  expect(told.join('')).toBe(turn.reply.now.content)
})

test('the proxy learns what a call is for', async () => {
  answer(delta({ content: 'Hi' }, 'stop'))
  await run()
  expect(Object.fromEntries(requests[0]?.headers ?? [])).toMatchObject({
    authorization: 'Bearer t',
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
    metadata: { source: ['chat', 's', 'r'] },
  })
})

test('a provider called directly is told nothing of the account', async () => {
  client.authState = { ...client.authState, mode: 'direct' }
  answer(delta({ content: 'Hi' }, 'stop'))
  await run()
  const names = [...(requests[0]?.headers.keys() ?? [])]
  expect(names.filter((name) => name.startsWith('x-orbel'))).toEqual(['x-orbel-timezone'])
})

test('each answer is paid for once, and a faulty screen does not end the turn', async () => {
  answer(calls('time.now'), calls('time.now'), delta({ content: 'x'.repeat(3500) }, 'stop'))
  await run()
  // Twice the least, and about a thousand tokens of a model that costs double.
  expect(turn.reply.now.consumedCredits).toBe(3.1)
  expect(client.authState.user?.credits.total).toBe(6.9)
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

test('an answer at the output limit ends the turn, with its reasoning closed', async () => {
  answer(delta({ reasoning: 'Hm' }, 'length'))
  await run()
  expect(requests).toHaveLength(1)
  expect(turn.reply.now.content).toBe(
    '<think>Hm</think>\n\n*(⚠️ Output token limit reached during deep reasoning. Reply "Continue" to proceed.)*',
  )
  expect(turn.reply.now.turnOutcome).toBe('complete')
})

test('a stop before the tools run leaves none of them running', async () => {
  client._runCanonicalAudit = async () => turn.token.abort.abort()
  answer(calls('file_write'))
  await run()
  expect(turn.reply.now).toMatchObject({
    turnOutcome: 'stopped',
    toolExecutions: [{ toolName: 'file_write', status: 'error' }],
  })
  expect(lastEvent()).toMatchObject({ type: 'stopped', turnOutcome: 'stopped' })
})
