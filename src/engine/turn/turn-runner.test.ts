import { expect, test, vi } from 'vitest'
import type { EngineTurnEvent } from '@/api/turn-events/turn-events'
import type { CompletionChunk, ToolOutcome, TurnHost, TurnRunContext } from './turn-host'
import { runTurn } from './turn-runner'

const text = (delta: string): CompletionChunk => ({ kind: 'text', delta })
const reasoning = (delta: string): CompletionChunk => ({ kind: 'reasoning', delta })
const call = (id: string, name = 'look'): CompletionChunk => ({
  kind: 'tool-call',
  index: 0,
  id,
  name,
})

const controller = () => new AbortController()

/** Runs a turn whose model answers round by round as given, and tells what happened. */
async function run(
  rounds: CompletionChunk[][],
  host: Partial<TurnHost> = {},
  context: Partial<TurnRunContext> = {},
) {
  const events: EngineTurnEvent[] = []
  const requests: Parameters<TurnHost['llm']['streamCompletion']>[0][] = []
  const result = await runTurn(
    {
      persistence: { emit: (event) => void events.push(event) },
      tools: {
        listTools: async () => [{ type: 'function', function: { name: 'look' } }],
        executeTool: async () => ({ text: 'Seen' }),
      },
      llm: {
        async *streamCompletion(request) {
          requests.push({ ...request, messages: [...request.messages] })
          yield* rounds[requests.length - 1] ?? []
        },
      },
      ...host,
    },
    {
      turnId: 't',
      sessionId: 's',
      streamId: 'st',
      messageId: 'm1',
      signal: controller().signal,
      messages: [{ role: 'user', content: 'Look' }],
      ...context,
    },
  )
  return { result, events, requests, types: events.map(({ type }) => type) }
}

test('a turn reasons, uses a tool and answers with what it learned', async () => {
  const { result, events, requests, types } = await run([
    [reasoning('Hm'), text('Let me look.'), call('c1')],
    [{ kind: 'usage', actualModel: 'x1' }, reasoning('So'), reasoning('!'), text('Done')],
  ])
  expect(result).toMatchObject({
    outcome: 'complete',
    content: '<think>So!</think>Done',
    rawContent: 'HmLet me look.So!Done',
    modelId: 'x1',
    hitToolIterationLimit: false,
    latency: { llmRoundCount: 2, toolCount: 1 },
  })
  expect(types).toEqual([
    'session-preparing',
    'response-started',
    'delta',
    'delta',
    'tool-input',
    'content-snapshot',
    'tool-start',
    'tool-complete',
    'response-started',
    'delta',
    'delta',
    'delta',
    'done',
  ])
  expect(events[5]).toMatchObject({ content: '', turnId: 't', streamId: 'st', messageId: 'm1' })
  expect(requests[1]?.messages.slice(1)).toEqual([
    {
      role: 'assistant',
      content: null,
      tool_calls: [{ id: 'c1', type: 'function', function: { name: 'look', arguments: '{}' } }],
    },
    { role: 'tool', tool_call_id: 'c1', name: 'look', content: 'Seen' },
  ])
})

test('text that is kept between tools never runs into what stands before it', async () => {
  const rounds = [
    [reasoning('Hm'), call('c1')],
    [text('Half way.'), call('c2')],
    [text('Still there.'), call('c3')],
    [text('Done')],
  ]
  const config = { narrationPolicy: 'accumulate' }
  const { result, requests } = await run(rounds, { config })
  expect(result.content).toBe('<think>Hm</think>Half way.\n\nStill there.\n\nDone')
  // The model finds each of its sentences once.
  expect(requests[3]?.messages.map(({ content }) => content)).toEqual([
    'Look',
    ...[null, 'Seen', 'Half way.', 'Seen', 'Still there.', 'Seen'],
  ])
})

test('a model that never stops calling tools is stopped, with a notice or a last answer', async () => {
  const rounds = [[call('c1')], [text('Last'), call('c2')]]
  const noticed = await run(rounds, { config: { maxToolIterations: 1 } })
  expect(noticed.result).toMatchObject({ outcome: 'complete', hitToolIterationLimit: true })
  expect(noticed.result.content.match(/Maximum tool execution turns \(1\)/g)).toHaveLength(1)
  expect(noticed.requests).toHaveLength(1)

  const config = { maxToolIterations: 1, toolBudgetExhaustedMode: 'final-completion' } as const
  const answered = await run(rounds, { config })
  expect(answered.result).toMatchObject({ content: 'Last', hitToolIterationLimit: true })
  expect(answered.requests[1]?.tools).toBeUndefined()
})

test.each<[string, () => Promise<ToolOutcome>, string, object]>([
  [
    'reports an error',
    async () => ({ text: 'Details', error: 'Broken', summary: 'Looked' }),
    'Error: Broken\nDetails',
    { status: 'error', error: 'Broken', summary: 'Looked' },
  ],
  [
    'throws',
    () => Promise.reject(new Error('Broken')),
    'Error: Broken',
    { status: 'error', error: 'Broken', summary: 'look' },
  ],
])('the model hears of a tool that %s, and goes on', async (_, executeTool, told, shown) => {
  const tools = { listTools: async () => [], executeTool }
  const { result, requests } = await run([[call('c1')], [text('Sorry')]], { tools })
  expect(requests[1]?.messages.at(-1)).toMatchObject({ role: 'tool', content: told })
  expect(result).toMatchObject({ outcome: 'complete', content: 'Sorry', toolExecutions: [shown] })
})

test('calls that can not be read are told to the model; those cut off by its limit never run', async () => {
  const executeTool = vi.fn()
  const tools = { listTools: async () => [], executeTool }
  const half: CompletionChunk = { ...call('c1'), arguments: '{"path": "a' } as CompletionChunk
  const broken = await run([[half], [text('Sorry')]], { tools })
  expect(broken.requests[1]?.messages.slice(1)).toMatchObject([
    { tool_calls: [{ function: { arguments: '{}' } }] },
    { role: 'tool', content: expect.stringContaining('could not be read') },
  ])
  const cutOff = await run([[text('So'), half, { kind: 'cut-off' }]], { tools })
  expect(cutOff.result.content).toMatch(/^So\n\n.*Output token limit reached\./)
  expect(cutOff.result.toolExecutions).toEqual([])
  expect(executeTool).not.toHaveBeenCalled()
})

test('a tool can end the turn', async () => {
  const executeTool = async () => ({ text: '', endsTurn: true }) as const
  const { result, requests } = await run([[text('Which one?'), call('c1')], [text('never')]], {
    config: { narrationPolicy: 'accumulate' },
    tools: { listTools: async () => [], executeTool },
  })
  expect(result).toMatchObject({ outcome: 'complete', toolExecutions: [{ status: 'success' }] })
  expect(requests).toHaveLength(1)
})

test('nobody is asked when nobody is there', async () => {
  const executeTool = vi.fn()
  const { result } = await run([[call('c1', 'ask.user')], [text('Fine')]], {
    capabilities: { headless: true },
    tools: { listTools: async () => [], executeTool },
  })
  expect(result.toolExecutions).toMatchObject([
    { status: 'error', summary: 'ask.user blocked (headless)' },
  ])
  expect(executeTool).not.toHaveBeenCalled()
})

test('a long reply goes on in a new message, which gets the tools that follow', async () => {
  const openNextChunk = vi.fn(async () => ({ messageId: 'm2', chunkIndex: 1 }))
  const { result, events } = await run([[text('First'), call('c1')], [text('Second')]], {
    config: { deliveryMode: 'flush-chunks' },
    delivery: { openNextChunk },
  })
  expect(openNextChunk).toHaveBeenCalledExactlyOnceWith({
    previousMessageId: 'm1',
    sealedContent: 'First',
    sealedRawContent: 'First',
  })
  expect(events.find(({ type }) => type === 'assistant-chunk')).toMatchObject({
    messageId: 'm2',
    previousMessageId: 'm1',
    chunkIndex: 1,
    sealedContent: 'First',
  })
  expect(events.at(-1)).toMatchObject({ type: 'done', messageId: 'm2', content: 'Second' })
  expect(result.toolExecutions).toHaveLength(1)
})

test('a tool that runs when the turn is stopped ends with it', async () => {
  const owner = controller()
  const executeTool = async () => {
    owner.abort()
    throw new Error('Gone')
  }
  const tools = { listTools: async () => [], executeTool }
  const { types, result } = await run([[call('c1')]], { tools }, { signal: owner.signal })
  expect(types.slice(-2)).toEqual(['tool-complete', 'done'])
  expect(result).toMatchObject({ outcome: 'stopped', toolExecutions: [{ status: 'error' }] })
})

test('a stopped turn keeps its text and ends once, as stopped', async () => {
  const owner = controller()
  const llm = {
    async *streamCompletion() {
      yield reasoning('Hm')
      owner.abort()
      yield text('never')
    },
  }
  const { result, types, events } = await run([], { llm }, { signal: owner.signal })
  expect(result).toMatchObject({ outcome: 'stopped', content: '<think>Hm</think>' })
  expect(types.slice(-2)).toEqual(['delta', 'done'])
  expect(events.at(-1)).toMatchObject({ turnOutcome: 'stopped' })
})

test('a failed model ends the turn with its error; a cut-off reply is written on', async () => {
  const llm = {
    // biome-ignore lint/correctness/useYield: this stream fails before its first piece.
    async *streamCompletion(): AsyncIterable<CompletionChunk> {
      throw Object.assign(new Error('Request aborted: no credits'), { code: 'QUOTA' })
    },
  }
  const context = { initialAssistantContent: 'Once upon' }
  const failed = await run([], { llm }, context)
  expect(failed.events.at(-1)).toMatchObject({
    type: 'error',
    error: 'Request aborted: no credits',
    code: 'QUOTA',
    content: 'Once upon',
  })
  expect(failed.result).toMatchObject({ outcome: 'error' })

  const memory = { buildContext: async () => 'Today is Monday.' }
  const resumed = await run([[text(' a time')]], { memory }, context)
  expect(resumed.result.content).toBe('Once upon a time')
  expect(resumed.requests[0]?.messages[0]).toEqual({ role: 'system', content: 'Today is Monday.' })
})
